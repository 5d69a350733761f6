// The system's own file dialogs, through the small programs that show them.
import { existsSync } from 'node:fs'
import path from 'node:path'
import type { Dialogs, FileFilter } from '../platform.ts'
import { runTool } from './run-tool.ts'

export type SaveQuestion = Parameters<Dialogs['save']>[0]
export type OpenQuestion = Parameters<Dialogs['open']>[0]
type Question = ({ ask: 'save' } & SaveQuestion) | ({ ask: 'open' } & OpenQuestion)

interface Tool {
  program: string
  args(question: Question): string[]
  env?(question: Question): Record<string, string>
}

const patterns = (filter: FileFilter) => filter.extensions.map(extension => `*.${extension}`).join(' ')

const zenity: Tool = {
  program: 'zenity',
  args: question => [
    '--file-selection',
    `--title=${question.title}`,
    ...(question.ask === 'save'
      ? ['--save', '--confirm-overwrite', `--filename=${question.defaultName}`]
      : []),
    ...(question.ask === 'open' && question.kind === 'folders' ? ['--directory'] : []),
    ...(question.ask === 'open' && question.startAt ? [`--filename=${question.startAt}/`] : []),
    ...(question.ask === 'open' && question.many ? ['--multiple', '--separator=\n'] : []),
    ...(question.filters ?? []).map(filter => `--file-filter=${filter.name} | ${patterns(filter)}`),
  ],
}

const kdialog: Tool = {
  program: 'kdialog',
  args: question => {
    const filters = (question.filters ?? []).map(filter => `${patterns(filter)}|${filter.name}`).join('\n')
    const title = ['--title', question.title]
    if (question.ask === 'save') return [...title, '--getsavefilename', question.defaultName, filters]
    const startAt = question.startAt ?? '.'
    if (question.kind === 'folders') return [...title, '--getexistingdirectory', startAt]
    return [
      ...title,
      ...(question.many ? ['--multiple', '--separate-output'] : []),
      '--getopenfilename',
      startAt,
      filters,
    ]
  },
}

const APPLE_SCRIPT = {
  save: 'on run {wanted, proposal}\nreturn POSIX path of (choose file name with prompt wanted default name proposal)\nend run',
  open: (what: string) => `on run {title, place}
if place is "" then
set chosen to choose ${what} with prompt title with multiple selections allowed
else
set chosen to choose ${what} with prompt title default location (POSIX file place) with multiple selections allowed
end if
set paths to ""
repeat with one in chosen
set paths to paths & POSIX path of one & linefeed
end repeat
return paths
end run`,
}

const osascript: Tool = {
  program: 'osascript',
  args: question =>
    question.ask === 'save'
      ? ['-e', APPLE_SCRIPT.save, question.title, question.defaultName]
      : [
          '-e',
          APPLE_SCRIPT.open(question.kind === 'folders' ? 'folder' : 'file'),
          question.title,
          question.startAt ?? '',
        ],
}

/**
 * The question travels in the environment, so nothing of it is ever read as a command. Windows lets no program come
 * before the one in use, here the browser's window: the dialog would open behind it.
 */
const POWERSHELL = `Add-Type -AssemblyName System.Windows.Forms
[Console]::OutputEncoding = [Text.Encoding]::UTF8
$kind = $env:QUORVANE_DIALOG
if ($kind -eq 'folders') { $dialog = New-Object Windows.Forms.FolderBrowserDialog; $dialog.Description = $env:QUORVANE_TITLE; $dialog.SelectedPath = $env:QUORVANE_START }
else {
  if ($kind -eq 'save') { $dialog = New-Object Windows.Forms.SaveFileDialog; $dialog.FileName = $env:QUORVANE_NAME }
  else { $dialog = New-Object Windows.Forms.OpenFileDialog; $dialog.Multiselect = $env:QUORVANE_MANY -eq '1'; $dialog.InitialDirectory = $env:QUORVANE_START }
  $dialog.Title = $env:QUORVANE_TITLE
  $dialog.Filter = $env:QUORVANE_FILTER
}
$front = New-Object Windows.Forms.Form -Property @{ TopMost = $true }
if ($dialog.ShowDialog($front) -ne 'OK') { exit 1 }
if ($kind -eq 'folders') { $dialog.SelectedPath } else { $dialog.FileNames }`

const powershell: Tool = {
  program: 'powershell',
  args: () => ['-NoProfile', '-STA', '-Command', POWERSHELL],
  env: question => ({
    QUORVANE_DIALOG: question.ask === 'save' ? 'save' : question.kind,
    QUORVANE_TITLE: question.title,
    QUORVANE_START: question.ask === 'open' ? (question.startAt ?? '') : '',
    QUORVANE_NAME: question.ask === 'save' ? question.defaultName : '',
    QUORVANE_MANY: question.ask === 'open' && question.many ? '1' : '',
    QUORVANE_FILTER: (question.filters ?? [])
      .map(filter => `${filter.name}|${patterns(filter).replaceAll(' ', ';')}`)
      .join('|'),
  }),
}

const TOOLS: Partial<Record<NodeJS.Platform, Tool[]>> = { darwin: [osascript], win32: [powershell] }

/** The chosen paths; none when the founder cancelled. */
async function ask(question: Question): Promise<string[]> {
  for (const tool of TOOLS[process.platform] ?? [zenity, kdialog]) {
    const result = await runTool(tool.program, tool.args(question), tool.env?.(question))
    if (!result) continue
    if (result.code === 0) return result.output.split(/\r?\n/).filter(Boolean)
    if (/display/i.test(result.errors)) throw new Error('There is no display to show the file dialog on.')
    return []
  }
  throw new Error('Install zenity or kdialog to choose files.')
}

export async function saveDialog(question: SaveQuestion): Promise<string | null> {
  const [chosen] = await ask({ ask: 'save', ...question })
  if (!chosen) return null
  const extension = question.filters[0]?.extensions[0]
  const complete = extension && !path.extname(chosen) ? `${chosen}.${extension}` : chosen
  // The founder was only asked about overwriting the name as typed.
  return existsSync(complete) && complete !== chosen ? chosen : complete
}

export async function openDialog(question: OpenQuestion): Promise<string[]> {
  const chosen = await ask({ ask: 'open', ...question })
  return question.many ? chosen : chosen.slice(0, 1)
}
