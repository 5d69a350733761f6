import { expect, it } from 'vitest'
import { howToStart } from './command-scripts.ts'

const BIN = 'C:\\Users\\Ada King\\bin'
const SCRIPTS: Record<string, string> = {
  'npm.cmd': 'SETLOCAL\r\nCALL :find_dp0\r\n"%dp0%\\node_modules\\a\\claude.exe"   %*\r\n',
  'npm-node.cmd': `IF EXIST "%dp0%\\node.exe" (\r\n  SET "_prog=%dp0%\\node.exe"\r\n)
endLocal & goto #_undefined_# 2>NUL || title %COMSPEC% & "%_prog%"  "%dp0%\\node_modules\\b\\codex.js" %*\r\n`,
  'pnpm.cmd': `@IF EXIST "%~dp0\\node.exe" (\r\n  "%~dp0\\node.exe"  "%~dp0\\..\\global\\b\\codex.js" %*\r\n)`,
  'yarn.cmd': '@"%~dp0\\npm.cmd"   %*\r\n',
  'scoop.cmd': '@rem D:\\apps\\claude.exe\r\n@"D:\\apps\\claude.exe" %*\r\n',
  'volta.cmd': '@echo off\r\nvolta run codex %*\r\n',
  'other.cmd': '@"%TOOLS%\\claude.exe" %*\r\n',
  'script.cmd': '@"%_prog%"  "%~dp0\\claude.sh" %*\r\n',
}
const node = process.execPath

it.each([
  ['npm.cmd', `${BIN}\\node_modules\\a\\claude.exe`, []],
  ['npm-node.cmd', node, [`${BIN}\\node_modules\\b\\codex.js`]],
  ['pnpm.cmd', node, ['C:\\Users\\Ada King\\global\\b\\codex.js']],
  ['yarn.cmd', `${BIN}\\node_modules\\a\\claude.exe`, []],
  ['scoop.cmd', 'D:\\apps\\claude.exe', []],
  ['volta.cmd', null, []],
  ['other.cmd', null, []],
  ['script.cmd', null, []],
])('starts what is behind %s', (name, program, first) => {
  const script = `${BIN}\\${name}`
  const read = (file: string) => SCRIPTS[file.slice(BIN.length + 1)]!
  expect(howToStart(script, read)).toEqual({
    program: program ?? `"${script}"`,
    first,
    shell: program === null,
  })
})
