import { access, mkdir } from 'node:fs/promises'
import path from 'node:path'
import type { ReportedEntry, TurnRequest } from '@quorvane/api-server'
import { git } from '../repositories/git.ts'

export interface TurnPlace {
  /** Where the agent tool runs. */
  folder: string
  /** Files that the founder attached to the conversation. */
  attachments: string
  /** Further folders that the agent may read. */
  readable?: string[]
  /** What the agent should know about its folder. */
  notice: string | null
}

/** The founder has to choose another folder. */
export class FolderGone extends Error {}

/** A Build works in the folder that it was given or not at all; other talks go on without it. */
export async function findPlace(
  {
    sessionId,
    workingDirectory,
    conversation,
    readableFolders = [],
  }: Pick<TurnRequest, 'sessionId' | 'workingDirectory' | 'conversation' | 'readableFolders'>,
  workspaceRoot: string,
  noticeOf: (workingDirectory: string) => Promise<string | null>,
): Promise<TurnPlace> {
  const own = path.join(workspaceRoot, 'conversations', sessionId)
  const attachments = path.join(own, 'attachments')
  const notice = workingDirectory ? await noticeOf(workingDirectory) : null
  if (notice && conversation === 'build') throw new FolderGone(notice)
  const notices = await Promise.all(readableFolders.map(noticeOf))
  const readable = readableFolders
    .filter((_, at) => notices[at] === null)
    .map(one => path.resolve(workspaceRoot, one))
  if (workingDirectory && !notice)
    return { folder: path.resolve(workspaceRoot, workingDirectory), attachments, readable, notice }
  const folder = path.join(own, 'files')
  await mkdir(folder, { recursive: true, mode: 0o700 })
  return { folder, attachments, readable, notice }
}

const INSTRUCTION_FILES = ['CLAUDE.md', 'AGENTS.md']

/** The folder and the instructions in it, for the turn's receipt. */
export async function folderSources(folder: string): Promise<ReportedEntry> {
  const branch = await git(folder, ['branch', '--show-current']).catch(() => '')
  const name = path.basename(folder)
  const found = await Promise.all(
    INSTRUCTION_FILES.map(file =>
      access(path.join(folder, file)).then(
        () => [file],
        () => [],
      ),
    ),
  )
  return {
    kind: 'sources',
    sources: [
      {
        kind: 'repository',
        ref: `repository:${name}@${branch.trim() || 'none'}`,
        includedWhy: 'The working folder',
        state: 'current',
      },
      ...found.flat().map(file => ({
        kind: 'repository_instructions',
        ref: `repository:${name}/${file}`,
        includedWhy: `${file} of ${name}`,
        state: 'current',
      })),
    ],
  }
}
