// Programs of the system, always started with an argument list and never through a shell.
import { spawn } from 'node:child_process'
import os from 'node:os'

export interface ToolResult {
  code: number
  output: string
  errors: string
}

/** None when the program is not installed. */
export function runTool(
  program: string,
  args: string[],
  env: Record<string, string> = {},
): Promise<ToolResult | null> {
  return new Promise((done, failed) => {
    const child = spawn(program, args, {
      stdio: ['ignore', 'pipe', 'pipe'],
      env: { ...process.env, ...env },
      // File dialogs begin where they are started: among the founder's files, not in the application's own folder.
      cwd: os.homedir(),
    })
    let output = ''
    let errors = ''
    child.stdout.setEncoding('utf8').on('data', text => {
      output += text
    })
    child.stderr.setEncoding('utf8').on('data', text => {
      errors += text
    })
    child.on('error', (error: NodeJS.ErrnoException) =>
      error.code === 'ENOENT' ? done(null) : failed(error),
    )
    child.on('close', code => done({ code: code ?? 1, output, errors }))
  })
}

/** Starts a program that goes on by itself; fails when it is missing or gives up within a second. */
export function openWithTool(program: string, args: string[], missing: string): Promise<void> {
  return new Promise((done, failed) => {
    const child = spawn(program, args, { stdio: 'ignore', detached: true })
    child.unref()
    const settled = setTimeout(done, 1000)
    child.on('error', () => {
      clearTimeout(settled)
      failed(new Error(missing))
    })
    child.on('exit', code => {
      clearTimeout(settled)
      if (code === 0 || process.platform === 'win32') done()
      else failed(new Error(missing))
    })
  })
}
