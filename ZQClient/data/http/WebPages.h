#pragma once

// Pages of the operator's web site, in the viewer's browser.
void OpenUserAgreement();
void OpenPrivacyPolicy();
