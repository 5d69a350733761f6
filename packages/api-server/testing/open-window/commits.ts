import { AsyncLocalStorage } from 'node:async_hooks'
import type { Touch, Touched, Value } from '../../store/rows.ts'
import type { Store } from '../../store/store.ts'

export interface Commit {
  /** Those that it wrote to. */
  tables: Set<string>
  touched: Touched[]
  /** Where in the server it was made. */
  site: string
}

const tablesIn = (sql: string) =>
  [...sql.matchAll(/\b(?:FROM|JOIN|INTO|UPDATE)\s+(\w+)/gi)].map(([, table]) => table!)

const siteOf = ({ stack = '' }: Error) =>
  /api-server\/(?!store\/|testing\/open-window\/)([\w./-]+\.ts:\d+)/.exec(stack)?.[1] ?? 'somewhere'

/** Tells what each write of a store changed and announced, and which tables a reading asks. */
export function listenTo(store: Store) {
  const { get, all, run, write } = store
  const reading = new AsyncLocalStorage<Set<string>>()
  const commits: Commit[] = []
  let open: Commit | null = null
  const asks = (sql: string) => {
    const tables = reading.getStore()
    if (tables) for (const table of tablesIn(sql)) tables.add(table)
  }
  Object.assign(store, {
    get(sql: string, ...values: Value[]) {
      asks(sql)
      return get.call(store, sql, ...values)
    },
    all(sql: string, ...values: Value[]) {
      asks(sql)
      return all.call(store, sql, ...values)
    },
    run(sql: string, ...values: Value[]) {
      const rows = run.call(store, sql, ...values)
      if (rows) for (const table of tablesIn(sql)) if (table !== 'changes') open?.tables.add(table)
      return rows
    },
    write(change: (touch: Touch) => unknown) {
      const outer = open
      const commit: Commit = outer ?? { tables: new Set(), touched: [], site: siteOf(new Error()) }
      open = commit
      try {
        const answer = write.call(store, touch =>
          change(one => {
            commit.touched.push(one)
            touch(one)
          }),
        )
        // What a reading keeps for itself is no change.
        if (!outer && commit.tables.size && !reading.getStore()) commits.push(commit)
        return answer
      } finally {
        open = outer
      }
    },
  })
  return {
    /** Since they were taken last. */
    commits,
    async read(ask: () => Promise<string>) {
      const tables = new Set<string>()
      return { text: await reading.run(tables, ask), tables }
    },
  }
}
