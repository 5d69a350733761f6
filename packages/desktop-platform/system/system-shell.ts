import { spawnSync } from 'node:child_process'
import type { ColorMode } from '../platform.ts'
import { openWithTool } from './run-tool.ts'

const OPENERS: Partial<Record<NodeJS.Platform, (target: string) => [string, string[]]>> = {
  darwin: target => ['open', [target]],
  win32: target => ['rundll32', ['url.dll,FileProtocolHandler', target]],
}

/** Opens an address or a folder in the program that the system keeps for it. */
export function openInSystem(target: string): Promise<void> {
  const [program, args] = OPENERS[process.platform]?.(target) ?? ['xdg-open', [target]]
  return openWithTool(program, args, `The system could not open ${target}.`)
}

const QUESTIONS: Partial<Record<NodeJS.Platform, [string, string[], RegExp]>> = {
  darwin: ['defaults', ['read', '-g', 'AppleInterfaceStyle'], /dark/i],
  win32: [
    'reg',
    [
      'query',
      'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Themes\\Personalize',
      '/v',
      'AppsUseLightTheme',
    ],
    /0x0\s*$/,
  ],
  linux: ['gsettings', ['get', 'org.gnome.desktop.interface', 'color-scheme'], /dark/],
}

export function systemColorMode(): ColorMode {
  const [program, args, dark] = QUESTIONS[process.platform] ?? QUESTIONS.linux!
  const { stdout } = spawnSync(program, args, { encoding: 'utf8', timeout: 1000 })
  return dark.test(stdout ?? '') ? 'dark' : 'light'
}

export const isPng = (bytes: Uint8Array): boolean =>
  bytes.length > 24 && Buffer.from(bytes.subarray(0, 8)).equals(Buffer.from('89504e470d0a1a0a', 'hex'))
