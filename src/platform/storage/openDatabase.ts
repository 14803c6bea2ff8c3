/** An SQL database in the app's own storage. In a browser only one tab at a time can have it open. */
export type SqlValue = string | number | null;

export interface SqlDatabase {
  run(statement: string, values?: SqlValue[]): Promise<unknown>;
  all<Row>(statement: string, values?: SqlValue[]): Promise<Row[]>;
}
export type OpenDatabase = (file: string) => Promise<SqlDatabase>;

/** The library's folder, or the hidden one beside it where that lies in the documents: an iPhone shows those to its user. */
const databaseFolder = (libraryFolder: string) =>
  libraryFolder.replace(/\/Documents\/SQLite$/, '/Library/Application Support');

/** The library is loaded at the first call. All work is done on a thread of its own. */
export const openDatabase: OpenDatabase = async file => {
  const { defaultDatabaseDirectory, openDatabaseAsync } = await import('expo-sqlite');
  const database = await openDatabaseAsync(file, {}, databaseFolder(defaultDatabaseDirectory));
  return {
    run: (statement, values = []) => database.runAsync(statement, values),
    all: (statement, values = []) => database.getAllAsync(statement, values),
  };
};
