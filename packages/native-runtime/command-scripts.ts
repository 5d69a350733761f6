import { readFileSync } from 'node:fs'
import { win32 as path } from 'node:path'

const readText = (file: string) => readFileSync(file, 'utf8')

/**
 * How a program is started. On Windows npm and others put a command script before each one. The shell that runs it
 * takes quotes and lines of arguments apart, so what the script starts is started itself where it can be read there.
 */
export function howToStart(command: string, read = readText) {
  const [program, ...first] = programBehind(command, read)
  // Command scripts only run through the shell, which wants the path quoted.
  const shell = program.endsWith('.cmd')
  return { program: shell ? `"${program}"` : program, first, shell }
}

/** The last quoted path before the arguments, which mostly begins at the script's own folder. */
const CALL = /"(?:%~dp0\\?|%dp0%\\?)?([^"%]+)"\s+%\*/

function programBehind(command: string, read: typeof readText): [program: string, ...first: string[]] {
  const called = command.endsWith('.cmd') && CALL.exec(read(command))?.[1]
  if (!called) return [command]
  const program = path.resolve(path.dirname(command), called)
  if (/\.exe$/i.test(program)) return [program]
  if (/\.[cm]?js$/.test(program)) return [process.execPath, program]
  return program.endsWith('.cmd') ? programBehind(program, read) : [command]
}
