#pragma once

#include <atomic>
#include <condition_variable>
#include <ctime>
#include <exception>
#include <functional>
#include <mutex>
#include <stop_token>
#include <string>
#include <thread>
#include <tuple>
#include <type_traits>
#include <utility>
#include <vector>

#include <glog/logging.h>
#include <soci/soci.h>

// One SQLite file, and how the records of the program lie in its tables. What a table has is said once, beside the
// record, in the record's namespace:
//
//     const auto& Columns(Of<DownloadTask>)
//     {
//         using R = DownloadTask;
//         static const auto columns = std::tuple(Column("UID", &R::uid), Column<Digits>("FILESIZE", &R::fileSize));
//         return columns;
//     }
//
// Values are always bound; a statement names them like their columns (":UID").
//
// What is written lies at once in the log beside the file, where a crash or a kill leaves it, and no write waits for
// the disk. A thread of its own brings the log to the disk and into the file.
class Database {
public:
    // Tables are created, and get the columns that they lack. A damaged file is set aside. What can't be written is
    // kept in memory, with what the file holds.
    explicit Database(const std::wstring& file);

    // Hands the one connection to the work, waiting while another thread has it. An exception is logged with the text,
    // and gives a default result.
    template <class Work>
    auto Run(const char* operation, const std::string& failure, Work work)
    {
        using Result = std::invoke_result_t<Work, soci::session&>;
        try {
            soci::session session(pool_);
            return work(session);
        } catch (const std::exception& error) {
            LOG(ERROR) << "CLocalData::" << operation << " " << failure << MessageOf(error);
            return Result();
        }
    }

    // What was written so far shall soon outlive a power cut, too.
    void Secure();

    // Without the values of the statement, among which there may be a token.
    static std::string MessageOf(const std::exception& error);

private:
    bool Open(const std::string& path, const std::string& locking);
    void Connect(const std::string& path, const std::string& locking);
    bool IsDamaged();
    bool CopyToMemory(const std::string& address);

    void KeepLogShort(const std::string& path);
    void WaitForDisk();
    void EmptyLog(const std::string& path);

    soci::connection_pool pool_{1};
    std::mutex log_mutex_;
    std::condition_variable_any log_is_due_;
    bool is_log_due_ = true;
    std::atomic<int> writes_ = 0;
    int writes_before_ = -1;  // the log was emptied
    std::jthread log_thread_; // ends before all that it uses
};

template <class Record>
struct Of {
};

// A date that was never set is stored as nothing.
inline soci::indicator IndicatorOf(const std::tm& date)
{
    return date.tm_mday ? soci::i_ok : soci::i_null;
}
template <class Value>
soci::indicator IndicatorOf(const Value&)
{
    return soci::i_ok;
}

// ---- How a field lies in its column. Sql is the type of the column's declaration.

struct AsItIs {
    template <class Field>
    static Field Write(const Field& field)
    {
        return field;
    }
    template <class Field>
    static void Read(const soci::row& row, std::size_t at, Field& field)
    {
        field = row.get<Field>(at);
    }
};

// A number in a column for text.
struct Digits {
    template <class Number>
    static std::string Write(Number number)
    {
        return std::to_string(number);
    }
    template <class Number>
    static void Read(const soci::row& row, std::size_t at, Number& number)
    {
        number = static_cast<Number>(std::stoull(row.get<std::string>(at)));
    }
};

// Another type of number than the column's.
template <class Sql>
struct Number {
    template <class Field>
    static Sql Write(Field field)
    {
        return static_cast<Sql>(field);
    }
    template <class Field>
    static void Read(const soci::row& row, std::size_t at, Field& field)
    {
        field = static_cast<Field>(row.get<Sql>(at));
    }
};

// A local time that the database itself sets when the row is written.
struct Stamp {
    static void Read(const soci::row& row, std::size_t at, std::tm& time) { time = row.get<std::tm>(at); }
};

template <class Form, class Field>
struct ColumnOf {
    const char* name;
    Field field; // a member, or a function that gives one

    static constexpr bool is_stamp = std::is_base_of_v<Stamp, Form>;

    template <class Record>
    void Read(const soci::row& row, std::size_t at, Record& record) const
    {
        if (row.get_indicator(at) != soci::i_null)
            Form::Read(row, at, std::invoke(field, record));
    }
    template <class Record>
    void Write(const Record& record, soci::values& values) const
    {
        if constexpr (!is_stamp) {
            const auto value = Form::Write(std::invoke(field, record));
            values.set(name, value, IndicatorOf(value));
        }
    }
};

template <class Form = AsItIs, class Field>
ColumnOf<Form, Field> Column(const char* name, Field field)
{
    return {name, field};
}

// ---- Statements

template <class Record>
std::string ColumnNames(const std::string& before = "", const std::string& stamp = "")
{
    std::string names;
    std::apply(
        [&](const auto&... column) {
            ((names += (names.empty() ? "" : ",") + (column.is_stamp && !stamp.empty() ? stamp : before + column.name)),
             ...);
        },
        Columns(Of<Record>()));
    return names;
}

// What follows the table's name may hold values (":1"), which are bound in their order. A row that can't be read is
// logged and left out.
template <class Record, class... Values>
std::vector<Record> Select(soci::session& session, const std::string& table_and_rest, const Values&... values)
{
    const std::string text = "SELECT " + ColumnNames<Record>() + " FROM " + table_and_rest;
    const soci::rowset<soci::row> rows = ((session.prepare << text), ..., soci::use(values));
    std::vector<Record> records;
    for (const soci::row& row : rows) {
        try {
            Record record;
            std::size_t at = 0;
            std::apply([&](const auto&... column) { (column.Read(row, at++, record), ...); }, Columns(Of<Record>()));
            records.push_back(std::move(record));
        } catch (const std::exception& error) {
            LOG(ERROR) << "Select unreadable row of " << table_and_rest << ": " << Database::MessageOf(error);
        }
    }
    return records;
}

// The stamp is the expression for the column that the database sets.
template <class Record>
void Insert(soci::session& session, const std::string& verb, const std::string& table, const Record& record,
            const std::string& stamp = "")
{
    session << verb << " INTO " << table << " (" << ColumnNames<Record>() << ") VALUES("
            << ColumnNames<Record>(":", stamp) << ")",
        soci::use(record);
}

namespace soci {

// Lets soci::use bind a record by the names of its columns.
template <class Record>
struct type_conversion<Record, std::void_t<decltype(Columns(Of<Record>()))>> {
    using base_type = values;

    static void from_base(const values&, indicator, Record&) {}
    static void to_base(const Record& record, values& to, indicator& indicator)
    {
        std::apply([&](const auto&... column) { (column.Write(record, to), ...); }, Columns(Of<Record>()));
        indicator = i_ok;
    }
};

} // namespace soci
