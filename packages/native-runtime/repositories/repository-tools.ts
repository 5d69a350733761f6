// What agents may read of the founder's registered code. Nothing here writes.
import { fittingAnswer } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { git } from './git.ts'
import { filesWithoutGit, type OnIgnored, UNLISTED } from './plain-folder.ts'
import { isPrivate } from './private-files.ts'
import { placeInside, readTextInside } from './read-inside.ts'
import {
  gitRootsOf,
  isRepoRow,
  NONE_REGISTERED,
  namedApart,
  type RepoRow,
  type RepositoryContext,
  resolveRepo,
} from './repositories.ts'

const MAX_FILES = 2000
const MAX_LINES = 2000
const MAX_LINE = 2000
const MAX_MATCHES = 200
const MAX_SEARCHED_BYTES = 64 * 1024 * 1024

export interface RepositoryTool<Shape extends z.ZodRawShape = z.ZodRawShape> {
  name: string
  description: string
  argsShape: Shape
  handler(args: z.infer<z.ZodObject<Shape>>, context: RepositoryContext): Promise<Record<string, unknown>>
}

/** Keeps the handler's arguments and the shape together. */
const tool = <Shape extends z.ZodRawShape>(described: RepositoryTool<Shape>) => described

const repo = z
  .string()
  .optional()
  .describe('Exact name from list_repositories; may be left out when only one is registered.')

function chosen(context: RepositoryContext, name?: string): RepoRow {
  const row = resolveRepo(context, name)
  if (!isRepoRow(row)) throw new Error(row.error)
  return row
}

export const listRepositories = tool({
  name: 'list_repositories',
  description:
    'List the registered repositories that can be read. A folder of several repositories names its source roots: paths in it begin with one of them.',
  argsShape: {},
  handler: async (_, { repositories }) => ({
    repositories: await Promise.all(
      namedApart(repositories).map(async ({ fullName, localPath }) => {
        const roots = await gitRootsOf(localPath).catch(() => [])
        return { name: fullName, sourceRoots: roots.flatMap(({ label }) => label ?? []) }
      }),
    ),
    ...(repositories.length === 0 && { note: NONE_REGISTERED }),
  }),
})

export const listRepositoryFiles = tool({
  name: 'list_repository_files',
  description:
    'List the files of a repository, without ignored files and secrets. Name a folder to see only what lies below it.',
  argsShape: { repo, path: z.string().default('.').describe('A folder of the repository.') },
  async handler(args, context) {
    const { localPath, fullName } = chosen(context, args.repo)
    const { place, inside } = await placeInside(localPath, args.path)
    const files = (await filesBelow(place)).map(file => (inside ? `${inside}/${file}` : file))
    const open = files.filter(file => !isPrivate(file)).sort()
    const shown = fittingAnswer(open.slice(0, MAX_FILES))
    return {
      repository: fullName,
      files: shown,
      ...(shown.length < open.length && {
        note: `Only ${shown.length} of ${open.length} files; name a folder.`,
      }),
    }
  },
})

const LIST = ['ls-files', '-z', '--cached', '--others', '--exclude-standard', '--deduplicate']

/** Relative to the folder; a folder of repositories answers for each, and not every founder keeps code in one. */
export async function filesBelow(folder: string, onIgnored?: OnIgnored) {
  const roots = await gitRootsOf(folder)
  if (roots.length === 0) return filesWithoutGit(folder, onIgnored)
  const lists = await Promise.all(
    roots.map(async ({ root, label }) => {
      const names = (await git(root, LIST)).split('\0').filter(Boolean)
      return label ? names.map(name => `${label}/${name}`) : names
    }),
  )
  return lists.flat()
}

export const readRepositoryFile = tool({
  name: 'read_repository_file',
  description: `Read a text file of a repository, at most ${MAX_LINES} lines at a time. Where a long one goes on, the answer says as nextLine.`,
  argsShape: {
    repo,
    path: z.string().min(1).describe('The file, relative to the repository.'),
    startLine: z.int().min(1).default(1).describe('The first line to read, counted from 1.'),
    lineCount: z.int().min(1).max(MAX_LINES).default(MAX_LINES),
  },
  async handler(args, context) {
    const { localPath, fullName } = chosen(context, args.repo)
    const lines = (await readTextInside(localPath, args.path)).split('\n')
    const first = args.startLine - 1
    const wanted = lines.slice(first, first + args.lineCount).map(shortened)
    const read = fittingAnswer(wanted)
    return {
      repository: fullName,
      path: args.path,
      startLine: args.startLine,
      totalLines: lines.length,
      content: read.join('\n'),
      ...(read.length < wanted.length && { nextLine: args.startLine + read.length }),
    }
  },
})

export const searchRepository = tool({
  name: 'search_repository',
  description:
    'Find text in the files of a repository. Answers each matching line with its file and line number.',
  argsShape: {
    repo,
    query: z.string().min(1).max(1000),
    path: z.string().default('.').describe('Look only below this folder or in this file.'),
    regex: z.boolean().default(false).describe('Read the query as an extended regular expression.'),
    ignoreCase: z.boolean().default(false),
  },
  async handler(args, context) {
    const { localPath, fullName } = chosen(context, args.repo)
    const { inside } = await placeInside(localPath, args.path)
    const options = [args.regex ? '-E' : '-F', ...(args.ignoreCase ? ['-i'] : [])]
    const found = (await matches(localPath, inside, options, args.query)).filter(
      ({ path }) => !isPrivate(path),
    )
    const kept = await confirmed(localPath, found.slice(0, MAX_MATCHES))
    const shown = fittingAnswer(kept)
    return {
      repository: fullName,
      matches: shown,
      ...((found.length > MAX_MATCHES || shown.length < kept.length) && {
        note: `Only the first ${shown.length} matches; search more closely.`,
      }),
    }
  },
})

interface Match {
  path: string
  line: number
  text: string
}

/** Git follows a folder that becomes a link while it searches, so each line must also be found by the safe way. */
async function confirmed(localPath: string, found: Match[]) {
  const kept: Match[] = []
  let open = { path: '', lines: [] as string[] }
  for (const { path, line, text } of found) {
    if (open.path !== path) {
      const content = await readTextInside(localPath, path, MAX_SEARCHED_BYTES).catch(() => '')
      open = { path, lines: content.split('\n') }
    }
    if (open.lines[line - 1] === text) kept.push({ path, line, text: shortened(text) })
  }
  return kept
}

async function matches(
  localPath: string,
  inside: string,
  options: string[],
  query: string,
): Promise<Match[]> {
  const found = await gitRootsOf(localPath)
  const [roots, unknown] = found.length
    ? [found, ['--untracked']]
    : [[{ root: localPath, label: undefined }], ['--no-index', '--exclude-standard']]
  // Whoever names a folder wants to look there.
  const aside = found.length || inside ? [] : UNLISTED.map(folder => `:(exclude,glob)**/${folder}/**`)
  const lists = await Promise.all(
    roots.map(async ({ root, label }) => {
      const below = label ? withoutLabel(inside, label) : inside
      if (below === undefined) return []
      const output = await git(root, [
        'grep',
        ...['-n', '-I', '-z', '--no-color', ...unknown, '--no-textconv', '--max-count=50', ...options],
        ...['-e', query, '--', `:(literal)${below || '.'}`, ...aside],
      ]).catch(error => {
        // Git answers 1 when nothing matches.
        if (error.code === 1) return ''
        throw new Error(error.stderr?.trim() || 'The search failed.')
      })
      return output.split('\n').flatMap(line => {
        const [file, number, text] = line.split('\0')
        if (!file || text === undefined) return []
        return { path: label ? `${label}/${file}` : file, line: Number(number), text }
      })
    }),
  )
  return lists.flat()
}

/** A path of a folder of repositories as one of them sees it; none when it lies in another. */
function withoutLabel(inside: string, label: string) {
  if (inside === '' || inside === label) return ''
  return inside.startsWith(`${label}/`) ? inside.slice(label.length + 1) : undefined
}

const shortened = (line: string) => (line.length > MAX_LINE ? `${line.slice(0, MAX_LINE)}…` : line)
