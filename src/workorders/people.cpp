#include "workorders/people.h"

bool CUserData::LoadUsers() { return false; }
bool CUserData::AddUser(_tagUserInfo&) { return false; }
bool CUserData::ModifyUser(const _tagUserInfo&) { return false; }
bool CUserData::DeleteUser(const std::string&) { return false; }
bool CContactsData::LoadContacts() { return false; }
bool CContactsData::AddContact(_tagContactInfo&) { return false; }
bool CContactsData::ModifyContact(const _tagContactInfo&) { return false; }
bool CContactsData::DeleteContact(const std::string&) { return false; }
