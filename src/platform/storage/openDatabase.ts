/** Opens an SQL database in the app's storage. In a browser, only one tab at a time can open it. */

export type SqlValue = string | number | null;

export interface SqlDatabase {
  run(statement: string, values?: SqlValue[]): Promise<unknown>;
  all<Row>(statement: string, values?: SqlValue[]): Promise<Row[]>;
}
export type OpenDatabase = (file: string) => Promise<SqlDatabase>;

/**
 * The SQL library's default folder. On an iPhone, that is inside the documents, which the user can see, so this returns
 * a hidden folder instead.
 */
const findDatabaseFolder = (libraryFolder: string) =>
  libraryFolder.replace(/\/Documents\/SQLite$/, '/Library/Application Support');

/** Loads the SQL library at the first call. All queries run on a separate thread. */
export const openDatabase: OpenDatabase = async file => {
  const { defaultDatabaseDirectory, openDatabaseAsync } = await import('expo-sqlite');
  const database = await openDatabaseAsync(file, {}, findDatabaseFolder(defaultDatabaseDirectory));
  return {
    run: (statement, values = []) => database.runAsync(statement, values),
    all: (statement, values = []) => database.getAllAsync(statement, values),
  };
};
