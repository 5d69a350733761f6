// All records live in one SQLite file. A change and the events that announce it are one transaction, flushed
// before the caller hears of success, so an answered write survives a crash and is always in the stream.
import { accessSync, chmodSync, constants, existsSync, mkdirSync, statSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import Database from 'better-sqlite3'
import { keyFile } from '../own-server/key.ts'
import { ChangeLog } from './change-log.ts'
import { MIGRATIONS } from './migrations.ts'
import type { Rows, Touch, Touched, Value } from './rows.ts'
import { RecordsFault } from './unopened-records.ts'

export type { Touch, Touched }

const sizeOf = (file: string) => statSync(file, { throwIfNoEntry: false })?.size

/**
 * SQLite takes an emptied or missing file for a new one, and a company with all its records would seem never to have
 * been. What was written last may lie beside a missing file, and SQLite would delete that as well.
 */
function requireWhole(file: string) {
  const size = sizeOf(file)
  const unmerged = sizeOf(`${file}-wal`)
  if (size === undefined && (wasOpened(dirname(file)) || unmerged)) throw new RecordsFault('RECORDS_MISSING')
  if (size === 0 && !unmerged && wasOpened(dirname(file))) throw new RecordsFault('RECORDS_EMPTY')
  return file
}

/**
 * The folder may be one that others read. What SQLite puts beside a file gets its rights, and it takes a missing right
 * for a broken disk.
 */
function requirePrivate(file: string) {
  if (!existsSync(file)) writeFileSync(file, '', { mode: 0o600 })
  accessSync(file, constants.R_OK | constants.W_OK)
  for (const one of [file, `${file}-wal`]) {
    const { mode } = statSync(one, { throwIfNoEntry: false }) ?? { mode: 0 }
    if (!(mode & 0o077)) continue
    try {
      chmodSync(one, mode & 0o700)
    } catch {
      // Only its owner may, and some disks know no rights.
    }
  }
  return file
}

const wasOpened = (folder: string) => [keyFile(folder), join(folder, 'files')].some(existsSync)

/** Nothing can be written now, as on a full disk; the same write may succeed later. */
export const isStorageFault = (cause: unknown): cause is Error & { code: string } =>
  cause instanceof Database.SqliteError &&
  /^SQLITE_(FULL|IOERR|READONLY|BUSY|NOMEM|CANTOPEN)/.test(cause.code)

interface Call {
  workspaceId: string
  /** The id of the run, design or cut. */
  work: string
}

export class Store implements Rows {
  readonly changes: ChangeLog
  readonly #db: Database.Database
  readonly #statements = new Map<string, Database.Statement<Value[]>>()
  #touched: Touched[] | null = null
  /** Work that devices are called to, once the write under way is on disk. */
  #calls: Call[] = []
  #onCall: (call: Call) => void = () => {}

  constructor(
    readonly folder: string,
    readonly now: () => Date,
  ) {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    this.#db = new Database(requirePrivate(requireWhole(join(folder, 'records.sqlite'))))
    // One server a folder: a second one would not hear of this one's changes. The lock ends with the process.
    this.#db.pragma('locking_mode = EXCLUSIVE')
    this.#db.pragma('journal_mode = WAL')
    this.#db.pragma('synchronous = FULL')
    // The default of 2 MB makes a large company's board read the same pages again and again.
    this.#db.pragma('cache_size = -65536')
    // SQLite's own "lower" knows the letters A to Z alone.
    this.#db.function('folded', { deterministic: true }, (text: unknown) => String(text ?? '').toLowerCase())
    this.#requireSound()
    this.#migrate()
    this.changes = new ChangeLog(this)
  }

  /** One damaged page would otherwise be met only by whoever needs it, long after the last whole copy is gone. */
  #requireSound() {
    const found = this.#db.pragma('quick_check(1)', { simple: true })
    if (found !== 'ok') throw new RecordsFault('RECORDS_DAMAGED')
  }

  #migrate() {
    // While they are on, a step that replaces a table would delete every row that refers to it.
    this.#db.pragma('foreign_keys = OFF')
    this.#db
      .transaction(() => {
        const done = this.#db.pragma('user_version', { simple: true }) as number
        if (done > MIGRATIONS.length) throw new RecordsFault('RECORDS_NEWER')
        if (done === MIGRATIONS.length) return
        // A copy that was made without the file beside it, in which the records still were.
        if (done === 0 && wasOpened(this.folder)) throw new RecordsFault('RECORDS_WITHOUT_TABLES')
        for (const step of MIGRATIONS.slice(done)) this.#db.exec(step)
        const [broken] = this.#db.pragma('foreign_key_check') as unknown[]
        if (broken) throw new RecordsFault('RECORDS_UNFIT', JSON.stringify(broken))
        this.#db.pragma(`user_version = ${MIGRATIONS.length}`)
      })
      .immediate()
    this.#db.pragma('foreign_keys = ON')
  }

  #prepare(sql: string) {
    const known = this.#statements.get(sql)
    if (known) return known
    const statement = this.#db.prepare<Value[]>(sql)
    this.#statements.set(sql, statement)
    return statement
  }

  all<Row>(sql: string, ...values: Value[]): Row[] {
    return this.#prepare(sql).all(...values) as Row[]
  }

  get<Row>(sql: string, ...values: Value[]): Row | undefined {
    return this.#prepare(sql).get(...values) as Row | undefined
  }

  /** Changes rows and tells how many; only inside `write`. */
  run(sql: string, ...values: Value[]): number {
    if (!this.#touched) throw new Error('Records change only inside a write.')
    return this.#prepare(sql).run(...values).changes
  }

  insert(table: string, row: Record<string, Value | undefined>) {
    const columns = Object.keys(row).filter(column => row[column] !== undefined)
    this.run(
      `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`,
      ...columns.map(column => row[column]!),
    )
  }

  /** Has a device look at this run, design or cut: it waits for one now, or it ended here under a device's hands. */
  callDevices(call: Call) {
    this.#calls.push(call)
  }

  onDeviceCall(attend: (call: Call) => void) {
    this.#onCall = attend
  }

  /** One transaction. `touch` names what changed; listeners hear of it once everything is on disk. */
  write<Result>(change: (touch: Touch) => Result): Result {
    if (this.#touched) return change(touched => this.#touched!.push(touched))
    const touched: Touched[] = []
    this.#touched = touched
    this.#calls = []
    try {
      const result = this.#db
        .transaction(() => {
          const result = change(one => touched.push(one))
          this.changes.append(touched)
          return result
        })
        .immediate()
      this.#touched = null
      this.changes.announce(touched)
      for (const call of this.#calls) this.#onCall(call)
      return result
    } finally {
      this.#touched = null
    }
  }

  /** Makes many writes one, all or nothing. Only while nobody else writes, as before the server listens. */
  async writeTogether(writes: () => Promise<void>) {
    this.#db.exec('BEGIN IMMEDIATE')
    try {
      await writes()
      this.#db.exec('COMMIT')
    } catch (cause) {
      this.#db.exec('ROLLBACK')
      throw cause
    }
  }

  close() {
    this.#db.close()
  }
}
