"""What python3-dbusmock needs to play systemd for one unit. What is asked of it goes to the file `calls`."""

import os

import dbus
from dbusmock import mockobject
from gi.repository import GLib

BUS_NAME = 'org.freedesktop.systemd1'
MAIN_OBJ = '/org/freedesktop/systemd1'
MAIN_IFACE = BUS_NAME + '.Manager'
SYSTEM_BUS = True
UNIT_OBJ = MAIN_OBJ + '/unit/the_unit'
UNIT_IFACE = BUS_NAME + '.Unit'


def load(mock, parameters):
    mock.calls = parameters['calls']
    mock.enabled = None
    mock.loaded = None
    mock.AddObject(UNIT_OBJ, UNIT_IFACE, {'ActiveState': 'inactive'}, [])


def note(mock, line):
    with open(mock.calls, 'a') as calls:
        print(line, file=calls)


def set_state(mock, state):
    note(mock, state)
    mockobject.objects[UNIT_OBJ].Set(UNIT_IFACE, 'ActiveState', state)


def require(known):
    if not known:
        raise dbus.exceptions.DBusException('No such unit', name='org.freedesktop.DBus.Error.FileNotFound')


@dbus.service.method(MAIN_IFACE, in_signature='s', out_signature='s')
def GetUnitFileState(self, name):
    require(name == self.enabled)
    return 'enabled'


@dbus.service.method(MAIN_IFACE, in_signature='asbb', out_signature='ba(sss)')
def EnableUnitFiles(self, files, runtime, _force):
    require(os.path.isabs(files[0]) and os.path.isfile(files[0]) and not runtime)
    self.enabled = os.path.basename(files[0])
    note(self, 'enabled')
    return True, []


@dbus.service.method(MAIN_IFACE, in_signature='asb', out_signature='a(sss)')
def DisableUnitFiles(self, files, runtime):
    require(files[0] == self.enabled and not runtime)
    self.enabled = None
    note(self, 'disabled')
    return []


@dbus.service.method(MAIN_IFACE, in_signature='', out_signature='')
def Reload(self):
    self.loaded = self.enabled


@dbus.service.method(MAIN_IFACE, in_signature='s', out_signature='o')
def LoadUnit(self, name):
    require(name == self.loaded)
    return UNIT_OBJ


@dbus.service.method(MAIN_IFACE, in_signature='ss', out_signature='o')
def StartUnit(self, name, _mode):
    require(name == self.loaded)
    set_state(self, 'active')
    return MAIN_OBJ + '/job/1'


@dbus.service.method(MAIN_IFACE, in_signature='ss', out_signature='o')
def StopUnit(self, name, _mode):
    require(name == self.loaded)
    set_state(self, 'deactivating')
    GLib.timeout_add(500, set_state, self, 'inactive')
    return MAIN_OBJ + '/job/2'
