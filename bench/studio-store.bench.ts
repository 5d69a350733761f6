// The studio's project store against git on the same tree: 2,000 files, 40 MB, both flushing what they store.
import { execFileSync } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { appendFileSync, cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { commitWorkspace } from '../packages/studio/workspace/checkpoints/commit.ts'
import {
  listWorkspaceCheckpoints,
  prepareWorkspaceCheckpoints,
} from '../packages/studio/workspace/checkpoints/reads.ts'
import { restoreWorkspaceCheckpoint } from '../packages/studio/workspace/checkpoints/restore.ts'
import { WorkspaceStore } from '../packages/studio/workspace/store/workspace-store.ts'

/**
 * Runs the same work through the studio's project store and through git and reports the ratio of
 * their times. Project and Repository give both sides a tree and a commit, and compare lets them
 * take turns. The steps after the first commit share one project and one repository, so their
 * order matters: each builds on the versions that the earlier ones left. Memory is measured apart,
 * in a new process that imports this module and calls commitTree. Everything lives under one
 * temporary folder, which is removed at the end.
 */
type Report = (line: { name: string; value: string; aim?: string }) => void

const FILES = 2000
const AIM = 'no slower than git'

/**
 * Spreads the files over 40 folders of 50 each, so file-41 lies in part-1. Each byte becomes two
 * hex characters, which is why only half as many are drawn: 10,240 random bytes make a file of
 * 20,480. Random contents also mean that two trees differ in every file.
 */
function writeTree(folder: string, fileBytes = 20 * 1024): void {
  for (let index = 0; index < FILES; index++) {
    const place = join(folder, `part-${index % 40}`)
    mkdirSync(place, { recursive: true })
    writeFileSync(join(place, `file-${index}.txt`), randomBytes(fileBytes / 2).toString('hex'))
  }
}

/**
 * Only for synchronous work: a promise would be timed up to its return, not to its end.
 */
const timed = (action: () => unknown): number => {
  const start = performance.now()
  action()
  return performance.now() - start
}

/**
 * Sorts in place and takes the upper middle of an even count, so a comparison of two runs reports
 * the slower one of each side.
 */
const median = (times: number[]): number => times.sort((a, b) => a - b)[Math.floor(times.length / 2)]!

/** Takes turns, so that both meet the same moments of a busy machine. */
function compare(runs: number, ours: () => number, theirs: () => number): string {
  const times = Array.from({ length: runs }, () => [ours(), theirs()] as const)
  const mine = median(times.map(([time]) => time))
  const git = median(times.map(([, time]) => time))
  return `${(mine / git).toFixed(2)} × git   (${mine.toFixed(0)} ms, git ${git.toFixed(0)} ms)`
}

/**
 * A commit asks for these fields, and with no screens or documents in them the measurement is
 * about storing files.
 */
const NOTHING_TO_RENDER = {
  instruction: 'Measure',
  receipt: '',
  reviewStatus: 'passed',
  screens: [],
  projectionDocuments: {},
} as const

/**
 * Each instance makes a set of its own in a new store, and files put into tree are what commit
 * stores. The operations are arrow fields, so they keep their instance when passed on alone, as
 * timed(project.list) does.
 */
class Project {
  readonly store: WorkspaceStore
  readonly id: string
  readonly tree: string
  constructor(root: string) {
    this.store = new WorkspaceStore(root)
    this.id = this.store.createSet('Measured').id
    this.tree = this.store.workspacePath(this.id)
  }
  commit = () => commitWorkspace(this.store, this.id, NOTHING_TO_RENDER)
  restore = (n: number) => restoreWorkspaceCheckpoint(this.store, this.id, n)
  list = () => listWorkspaceCheckpoints(this.store, this.id)
}

class Repository {
  constructor(readonly tree: string) {
    mkdirSync(tree, { recursive: true })
    this.git('init', '--quiet')
    // The name and address let git commit on a machine without a configuration. With core.fsync on
    // 'all' git flushes what it stores, and gc.auto 0 keeps a cleanup from starting in the middle
    // of a measurement.
    for (const [key, value] of [
      ['user.name', 'Bench'],
      ['user.email', 'bench@localhost'],
      ['core.fsync', 'all'],
      ['gc.auto', '0'],
    ] as const)
      this.git('config', key, value)
  }
  /**
   * Throws when git fails or prints more than 256 MiB.
   */
  git(...parameters: string[]): string {
    return execFileSync('git', parameters, { cwd: this.tree, encoding: 'utf8', maxBuffer: 1 << 28 })
  }
  /**
   * Git refuses a commit without changes, which arrives here as an exception, so the tree has to
   * be edited first.
   */
  commit = () => {
    this.git('add', '-A')
    this.git('commit', '--quiet', '-m', 'Measure')
  }
  /** A branch with that many more commits. */
  addHistory(branch: string, commits: number): void {
    const head = this.git('rev-parse', 'HEAD').trim()
    // Only the first commit names its parent; the later ones follow the tip of the branch. 'data
    // 7' is the length of 'Measure', and n serves as the time in seconds. No file is listed, so
    // each commit keeps the tree of the one before.
    const commit = (_: unknown, n: number) =>
      `commit refs/heads/${branch}\ncommitter Bench <bench@localhost> ${n} +0000\ndata 7\nMeasure\n${n ? '' : `from ${head}\n`}`
    const input = Array.from({ length: commits }, commit).join('\n')
    execFileSync('git', ['fast-import', '--quiet'], { cwd: this.tree, input })
  }
  /** Git leaves a checked-out tree to the system's cache; a restore flushes it, so that it is measured too. */
  checkout = (revision: string) => {
    // The list is made before the checkout, because afterwards HEAD would equal the revision and
    // nothing would differ. It is also outside the timed part. The filter drops the empty entry
    // after the last line break.
    const changed = this.git('diff', '--name-only', 'HEAD', revision).split('\n').filter(Boolean)
    return timed(() => {
      this.git('checkout', '--quiet', revision)
      execFileSync('sync', changed, { cwd: this.tree })
    })
  }
}

/** The largest memory that a process of its own needs for a first commit. */
function peakMemory(root: string, fileBytes: number): number {
  writeTree(join(root, 'tree'), fileBytes)
  // The child prints nothing but the number, so its whole output can be parsed. A process of its
  // own keeps the memory used by the earlier measurements out of the peak.
  const script = `import(${JSON.stringify(import.meta.url)}).then(bench => bench.commitTree(${JSON.stringify(root)}))`
  const peak = Number(execFileSync(process.execPath, ['-e', script], { encoding: 'utf8' }))
  rmSync(root, { recursive: true })
  // Node reports the peak in kibibytes, so 102,400 becomes 100.
  return peak / 1024
}

/**
 * Exported for the child process of peakMemory, which expects the tree to be in place already. The
 * peak is that of the whole process, with Node's start and the copying included.
 */
export function commitTree(root: string): void {
  const project = new Project(join(root, 'studio'))
  cpSync(join(root, 'tree'), project.tree, { recursive: true })
  project.commit()
  process.stdout.write(String(process.resourceUsage().maxRSS))
}

export default async function (report: Report): Promise<void> {
  const root = mkdtempSync(join(tmpdir(), 'studio-store-'))
  try {
    const first = join(root, 'first')
    const second = join(root, 'second')
    writeTree(first)
    writeTree(second)
    let run = 0
    // Gives a new path at each call, run-0, run-1 and so on, so that no measurement meets the
    // files of another.
    const fresh = () => join(root, `run-${run++}`)

    // Copies the tree in before the clock starts, so only the commit is timed.
    const firstCommit = (commit: { tree: string; commit(): unknown }) => {
      cpSync(first, commit.tree, { recursive: true })
      return timed(() => commit.commit())
    }
    report({
      name: 'first commit',
      value: compare(
        2,
        () => firstCommit(new Project(fresh())),
        () => firstCommit(new Repository(fresh())),
      ),
      aim: AIM,
    })

    const project = new Project(fresh())
    const repository = new Repository(fresh())
    firstCommit(project)
    firstCommit(repository)
    // Appends a line each time, so there is a change to store in every run. Taking commit out of
    // its object works because it is an arrow field on both sides.
    const commitOneChange = ({ tree, commit }: { tree: string; commit(): unknown }) => {
      appendFileSync(join(tree, 'part-0', 'file-0.txt'), 'one more line\n')
      return timed(commit)
    }
    commitOneChange(project)
    report({
      name: 'commit after one changed file',
      value: compare(
        9,
        () => commitOneChange(project),
        () => commitOneChange(repository),
      ),
      aim: AIM,
    })

    // Answers true, false, true and so on, starting with true. Each restore thus goes to the
    // version that is not in the tree and has something to change; asking for the same one twice
    // would measure next to nothing.
    const turns = () => {
      let back = false
      return () => {
        back = !back
        return back
      }
    }
    const newest = project.list().length
    // Each side needs its own switch, as a shared one would send one side always back and the
    // other always forward.
    const [ourTurn, gitTurn] = [turns(), turns()]
    const tip = repository.git('rev-parse', 'HEAD').trim()
    report({
      name: 'restore, one file differs',
      value: compare(
        5,
        () => timed(() => project.restore(ourTurn() ? newest - 1 : newest)),
        () => repository.checkout(gitTurn() ? `${tip}~1` : tip),
      ),
      aim: AIM,
    })

    // The second tree has the same file names with other random contents, so this commit replaces
    // every file.
    for (const { tree, commit } of [project, repository]) {
      cpSync(second, tree, { recursive: true })
      commit()
    }
    const [ourWhole, gitWhole] = [turns(), turns()]
    const rewritten = repository.git('rev-parse', 'HEAD').trim()
    report({
      name: 'restore, every file differs',
      value: compare(
        2,
        () => timed(() => project.restore(ourWhole() ? newest : newest + 1)),
        () => repository.checkout(gitWhole() ? `${rewritten}~1` : rewritten),
      ),
      aim: AIM,
    })

    const versions = project.store.checkpointPath(project.id, 'versions')
    const record = JSON.parse(readFileSync(join(versions, '0001.json'), 'utf8'))
    // Fills the history up to 500 by copying the first record under new numbers, which is much
    // quicker than committing. It starts after the checkpoints that exist, so none is overwritten;
    // 37 becomes 0037.json.
    for (let n = project.list().length + 1; n <= 500; n++)
      writeFileSync(
        join(versions, `${String(n).padStart(4, '0')}.json`),
        `${JSON.stringify({ ...record, n }, null, 2)}\n`,
      )
    repository.addHistory('long', 500)
    await new Promise(resolve => setTimeout(resolve, 100))
    // Samples the event loop's delay about every millisecond while the checkpoints are prepared.
    // Its longest delay is in nanoseconds, so 42,000,000 is shown as 42 ms.
    const pauses = monitorEventLoopDelay({ resolution: 1 })
    pauses.enable()
    await prepareWorkspaceCheckpoints(project.store, project.id)
    pauses.disable()
    report({
      name: 'listing 500 checkpoints',
      value: compare(
        9,
        () => timed(project.list),
        () => timed(() => repository.git('log', 'long')),
      ),
      aim: AIM,
    })
    report({
      name: 'longest pause while they are first read after a start',
      value: `${(pauses.max / 1e6).toFixed(0)} ms`,
      aim: 'no task over 50 ms',
    })

    // With 2,000 files, 20 and 100 KiB each make about 40 and 200 MB. A ratio near 1 means that
    // the memory does not grow with the tree, while 5 would mean that it grows in step.
    const [small, large] = [20, 100].map(kibibytes => peakMemory(fresh(), kibibytes * 1024)) as [
      number,
      number,
    ]
    report({
      name: 'memory of a first commit, 200 MB against 40 MB',
      value: `${(large / small).toFixed(2)} ×   (${large.toFixed(0)} MB, ${small.toFixed(0)} MB)`,
      aim: 'flat',
    })
  } finally {
    rmSync(root, { recursive: true, force: true })
  }
}
