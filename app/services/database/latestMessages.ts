import type { Statement } from '../../../phone/ports/database.ts';

/** Of two messages of one time the later id counts. */
const FOLLOW_NEW = `
  CREATE TRIGGER IF NOT EXISTS LatestMessages_ai AFTER INSERT ON ChatHistory
  WHEN NOT EXISTS (
    SELECT 1 FROM LatestMessages WHERE SessionId = new.SessionId AND (Timestamp, MessageId) > (new.Timestamp, new.Id)
  ) BEGIN
    DELETE FROM LatestMessages WHERE SessionId = new.SessionId;
    INSERT INTO LatestMessages VALUES (new.SessionId, new.Timestamp, new.Id);
  END`;

const FOLLOW_DELETED = `
  CREATE TRIGGER IF NOT EXISTS LatestMessages_ad AFTER DELETE ON ChatHistory
  WHEN old.Id = (SELECT MessageId FROM LatestMessages WHERE SessionId = old.SessionId) BEGIN
    DELETE FROM LatestMessages WHERE SessionId = old.SessionId;
    INSERT INTO LatestMessages
      SELECT SessionId, Timestamp, Id FROM ChatHistory WHERE SessionId = old.SessionId
      ORDER BY Timestamp DESC, Id DESC LIMIT 1;
  END`;

/**
 * The latest message of each chat, in an order through which the history is read page by page. It holds nothing of its
 * own: triggers keep it in step with the messages, and a database that has none yet gets it from them.
 */
export const LATEST_MESSAGES: Statement[] = [
  `CREATE TABLE IF NOT EXISTS LatestMessages (
    SessionId TEXT PRIMARY KEY,
    Timestamp INTEGER NOT NULL,
    MessageId INTEGER NOT NULL
  ) WITHOUT ROWID`,
  'CREATE INDEX IF NOT EXISTS LatestMessages_Order_Index ON LatestMessages (Timestamp, MessageId)',
  `INSERT INTO LatestMessages
    SELECT Message.SessionId, Message.Timestamp, Message.Id
    FROM ChatHistoryGroup AS Session JOIN ChatHistory AS Message ON Message.Id = (
      SELECT Id FROM ChatHistory WHERE SessionId = Session.SessionId ORDER BY Timestamp DESC, Id DESC LIMIT 1)
    WHERE NOT EXISTS (SELECT 1 FROM LatestMessages)`,
  FOLLOW_NEW,
  FOLLOW_DELETED,
].map((sql) => ({ sql }));

/** Without the trigger a million messages go at once; with it each would be looked at. */
export const DELETE_ALL_MESSAGES: Statement[] = [
  'DROP TRIGGER IF EXISTS LatestMessages_ad',
  'DELETE FROM LatestMessages',
  'DELETE FROM ChatHistory',
  FOLLOW_DELETED,
].map((sql) => ({ sql }));
