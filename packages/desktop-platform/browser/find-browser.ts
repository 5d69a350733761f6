import { accessSync, constants } from 'node:fs'
import os from 'node:os'
import path from 'node:path'

const NO_BROWSER = 'Quorvane needs Chromium, Google Chrome or Microsoft Edge. Install one of them.'

const NAMES = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'chrome',
  'microsoft-edge',
  'microsoft-edge-stable',
]

const PLACES: Partial<Record<NodeJS.Platform, string[]>> = {
  linux: ['/usr/bin', '/usr/local/bin', '/snap/bin', '/var/lib/flatpak/exports/bin'].flatMap(folder =>
    [...NAMES, 'org.chromium.Chromium', 'com.google.Chrome'].map(name => path.join(folder, name)),
  ),
  // While one runs for us, its icon in the Dock brings us forward: those that few use every day come first.
  darwin: [
    'Chromium',
    'Google Chrome for Testing',
    'Google Chrome Canary',
    'Microsoft Edge',
    'Google Chrome',
  ].flatMap(name =>
    ['/Applications', path.join(os.homedir(), 'Applications')].map(
      folder => `${folder}/${name}.app/Contents/MacOS/${name}`,
    ),
  ),
  win32: ['PROGRAMFILES', 'PROGRAMFILES(X86)', 'LOCALAPPDATA'].flatMap(name => {
    const folder = process.env[name]
    return folder
      ? [
          'Google\\Chrome\\Application\\chrome.exe',
          'Chromium\\Application\\chrome.exe',
          'Microsoft\\Edge\\Application\\msedge.exe',
        ].map(program => path.win32.join(folder, program))
      : []
  }),
}

function runs(file: string): boolean {
  try {
    accessSync(file, constants.X_OK)
    return true
  } catch {
    return false
  }
}

/** The setting CHROMIUM, then the search path, then the places where installers put it. */
export function findBrowser(env = process.env, canRun = runs, platform = process.platform): string {
  if (env.CHROMIUM) {
    if (canRun(env.CHROMIUM)) return env.CHROMIUM
    throw new Error(`The setting CHROMIUM names no program that can run: ${env.CHROMIUM}`)
  }
  const suffix = platform === 'win32' ? '.exe' : ''
  const onPath = (env.PATH ?? '')
    .split(path.delimiter)
    .filter(Boolean)
    .flatMap(folder => NAMES.map(name => path.join(folder, name + suffix)))
  const found = [...onPath, ...(PLACES[platform] ?? [])].find(canRun)
  if (!found) throw new Error(NO_BROWSER)
  return found
}
