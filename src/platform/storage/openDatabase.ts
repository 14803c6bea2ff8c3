/** Opens an SQL database in the app's storage. In a browser, only one tab at a time can open it. */

export type SqlValue = string | number | null;

export interface SqlDatabase {
  run(statement: string, values?: SqlValue[]): Promise<unknown>;
  all<Row>(statement: string, values?: SqlValue[]): Promise<Row[]>;
}
export type OpenDatabase = (file: string) => Promise<SqlDatabase>;

/**
 * Returns the folder for databases. This is the SQL library's default folder, except on an iPhone: there, the default
 * is inside the documents, which the user can see, so a hidden folder is used instead.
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
