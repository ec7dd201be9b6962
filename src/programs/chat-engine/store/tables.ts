// The steps that make the database. A step that was released never changes: append another.
export const TABLES = [
  `CREATE TABLE named_values (name TEXT PRIMARY KEY, json TEXT NOT NULL);
  CREATE TABLE contacts (id TEXT PRIMARY KEY, json TEXT NOT NULL);
  CREATE TABLE key_packages (ref TEXT PRIMARY KEY, json TEXT NOT NULL);
  CREATE TABLE groups (id TEXT PRIMARY KEY, json TEXT NOT NULL);
  CREATE TABLE group_states (id TEXT PRIMARY KEY, state BLOB NOT NULL);
  CREATE TABLE conversations (id TEXT PRIMARY KEY, json TEXT NOT NULL);
  CREATE TABLE outbox (
    place INTEGER PRIMARY KEY, postId TEXT NOT NULL UNIQUE, conversationId TEXT NOT NULL, messageId TEXT,
    json TEXT NOT NULL);
  CREATE INDEX outbox_of ON outbox (conversationId);
  CREATE TABLE messages (
    place INTEGER PRIMARY KEY, conversationId TEXT NOT NULL, id TEXT NOT NULL, seq INTEGER, json TEXT NOT NULL,
    isUnread INTEGER NOT NULL DEFAULT 0, isMention INTEGER NOT NULL DEFAULT 0, UNIQUE (conversationId, id));
  CREATE INDEX messages_in_order ON messages (conversationId, seq);
  CREATE INDEX messages_unread ON messages (conversationId, isMention) WHERE isUnread;
  CREATE TABLE erased_messages (conversationId TEXT, id TEXT, PRIMARY KEY (conversationId, id)) WITHOUT ROWID`,
];
