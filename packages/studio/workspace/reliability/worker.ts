// Runs beside `faults.mjs` in a process of its own.
import { cpSync, rmSync } from 'node:fs'
import { WorkspaceStore } from '../store/workspace-store.ts'
import type { FileOperation } from './harness.ts'
import { type Change, changes, commit, describe, leftovers } from './scenarios.ts'

declare global {
  var faults: {
    kind: 'none' | 'kill' | 'half' | 'fail'
    at: number
    count: number
    operation: string
    log: ((name: string, parameters: unknown[], result: unknown, isChange: boolean) => void) | undefined
  }
}

/** Makes a change while one file operation, counted from 1, ends the process. */
function interrupted(root: string, change: Change, kind: 'kill' | 'half', at: number): void {
  const store = new WorkspaceStore(root)
  Object.assign(faults, { kind, at, count: 0 })
  changes[change](store)
}

/** What a whole change does to files, in order, with paths in place of descriptors. */
function logged(root: string, change: Change): FileOperation[] {
  const store = new WorkspaceStore(root)
  const operations: FileOperation[] = []
  const open = new Map<unknown, string>()
  faults.log = (name, parameters, result, isChange) => {
    const paths = parameters.map(parameter => open.get(parameter) ?? parameter)
    if (name === 'openSync') open.set(result, String(parameters[0]))
    operations.push({ name, paths: paths.map(String).filter(path => path.startsWith(root)), isChange })
  }
  changes[change](store)
  faults.log = undefined
  return operations
}

/** Lets every file operation fail once, and answers what went wrong about it. */
function failing(fixture: string, change: Change, before: string, after: string): string[] {
  const faulty: string[] = []
  for (let at = 1; ; at++) {
    const root = `${fixture}-${change}-${at}`
    cpSync(fixture, root, { recursive: true })
    const store = new WorkspaceStore(root)
    Object.assign(faults, { kind: 'fail', at, count: 0 })
    const refusal = refusalOf(() => changes[change](store))
    const { count, operation } = faults
    faults.kind = 'none'
    if (count < at) return faulty
    const expect = (state: string, moment: string) => {
      const found = refusalOf(() => describe(store), state)
      if (found) faulty.push(`${at} ${operation}, ${moment}: ${refusal} ${found}`)
    }
    expect(refusal ? before : after, 'afterwards')
    if (refusal) {
      const again = refusalOf(() => changes[change](store))
      if (again) faulty.push(`${at} ${operation}, retry refused: ${again}`)
      else expect(after, 'after the retry')
    }
    const left = leftovers(new WorkspaceStore(root))
    if (left.length) faulty.push(`${at} ${operation} left ${left}`)
    rmSync(root, { recursive: true, force: true })
  }
}

/** The sentence of a refusal, or an answer other than the wanted one. */
function refusalOf(action: () => unknown, wanted?: unknown): string | undefined {
  try {
    const answer = action()
    return wanted === undefined || answer === wanted ? undefined : String(answer)
  } catch (error) {
    return (error as Error).message || 'no sentence'
  }
}

const pause = new Int32Array(new SharedArrayBuffer(4))

/** Commits as soon as the other processes let it. */
function commitInTurns(root: string, commits: number, name: string): void {
  const store = new WorkspaceStore(root)
  for (let made = 0; made < commits; ) {
    const refusal = refusalOf(() => commit(store, `${name} ${made}`))
    if (!refusal) made++
    else if (refusal !== 'Workspace checkpoint conflict') throw new Error(refusal)
    else Atomics.wait(pause, 0, 0, 1)
  }
}

const tasks = { interrupted, logged, failing, commitInTurns }
const [task, ...parameters] = JSON.parse(process.argv[2]!) as [keyof typeof tasks, ...unknown[]]
const answer = (tasks[task] as (...parameters: unknown[]) => unknown)(...parameters)
process.stdout.write(JSON.stringify(answer ?? null))
