// All records live in one SQLite file. A change and the events that announce it are one transaction, flushed
// before the caller hears of success, so an answered write survives a crash and is always in the stream.
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import type { ChangedEntity } from '../live/records.ts'
import { ChangeLog } from './change-log.ts'
import { MIGRATIONS } from './migrations.ts'

export interface Touched {
  workspaceId: string
  entity: Exclude<ChangedEntity, 'resync' | 'connected'>
  id?: string | null
  missionId?: string | null
  /** Agent work now waits for a device. */
  work?: boolean
}
export type Touch = (change: Touched) => void

type Value = string | number | bigint | Buffer | null

export class Store {
  readonly changes: ChangeLog
  readonly #db: Database.Database
  readonly #statements = new Map<string, Database.Statement<Value[]>>()
  #touched: Touched[] | null = null

  constructor(
    readonly folder: string,
    readonly now: () => Date,
  ) {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    this.#db = new Database(join(folder, 'records.sqlite'))
    this.#db.pragma('journal_mode = WAL')
    this.#db.pragma('synchronous = FULL')
    this.#db.pragma('foreign_keys = ON')
    this.#db.pragma('busy_timeout = 5000')
    this.#migrate()
    this.changes = new ChangeLog(this)
  }

  #migrate() {
    this.#db
      .transaction(() => {
        const done = this.#db.pragma('user_version', { simple: true }) as number
        if (done > MIGRATIONS.length)
          throw new Error('These records were written by a newer Quorvane. Update it, then start again.')
        for (const step of MIGRATIONS.slice(done)) this.#db.exec(step)
        this.#db.pragma(`user_version = ${MIGRATIONS.length}`)
      })
      .immediate()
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

  /** One transaction. `touch` names what changed; listeners hear of it once everything is on disk. */
  write<Result>(change: (touch: Touch) => Result): Result {
    if (this.#touched) return change(touched => this.#touched!.push(touched))
    const touched: Touched[] = []
    this.#touched = touched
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
