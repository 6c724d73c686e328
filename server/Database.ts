import { randomBytes } from 'node:crypto';
import { mkdirSync, rmSync } from 'node:fs';
import { dirname } from 'node:path';
import sqlite, { type Database } from 'node-sqlite3-wasm';

export type { Database };

/** Far from the ids that phones give to new records. */
const lastIdBeforeAll = 999_999_999;

const schema = `
  CREATE TABLE IF NOT EXISTS server (lastId INTEGER NOT NULL, tokenKey BLOB NOT NULL);
  CREATE TABLE IF NOT EXISTS records (id INTEGER PRIMARY KEY, value TEXT NOT NULL);
  CREATE TABLE IF NOT EXISTS arrivals (sent TEXT PRIMARY KEY, id INTEGER NOT NULL);
  CREATE TABLE IF NOT EXISTS passwords
    (accountId TEXT PRIMARY KEY, hash TEXT NOT NULL, mailedHash TEXT, mailedUntil INTEGER);
  CREATE TABLE IF NOT EXISTS postsReceived (sent TEXT PRIMARY KEY, id INTEGER NOT NULL);
  CREATE TABLE IF NOT EXISTS notifications
    (id INTEGER PRIMARY KEY, accountId TEXT NOT NULL, time INTEGER NOT NULL, value TEXT NOT NULL);
  CREATE TABLE IF NOT EXISTS images
    (recordId TEXT PRIMARY KEY, id INTEGER NOT NULL, accountId TEXT NOT NULL, time INTEGER NOT NULL, image TEXT NOT NULL);
  CREATE TABLE IF NOT EXISTS positions (accountId TEXT NOT NULL, time INTEGER NOT NULL, value TEXT NOT NULL);
  CREATE TABLE IF NOT EXISTS outbox
    (time INTEGER NOT NULL, kind TEXT NOT NULL, recipient TEXT NOT NULL, subject TEXT NOT NULL, text TEXT NOT NULL);
`;

/** Opens the server's file, or a new database in memory. Only one process may have a file open. */
export function openDatabase(file: string | null = null): Database {
  if (file !== null) {
    // Other users of the machine have no business with the drivers' records.
    mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
    // A server that was killed leaves its lock behind.
    rmSync(`${file}.lock`, { recursive: true, force: true });
  }
  const database = new sqlite.Database(file ?? ':memory:');
  database.exec(schema);
  database.run('INSERT INTO server SELECT ?, ? WHERE NOT EXISTS (SELECT * FROM server)', [
    lastIdBeforeAll,
    randomBytes(32),
  ]);
  return database;
}
