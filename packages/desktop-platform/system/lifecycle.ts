import os from 'node:os'
import path from 'node:path'
import type { AppLifecycle } from '../platform.ts'
import { Signal } from '../signals.ts'
import { InstanceLock } from './instance-lock.ts'

export interface LifecycleSettings {
  packaged: boolean
  version: string
  name: string
  argv: string[]
  hasWindow?: boolean
  /** Starts what windows need, so that it is there when the first one is asked for. */
  prepare(): void
  /** Closes windows and browser. */
  close(): Promise<void>
}

function applicationData(): string {
  const home = os.homedir()
  if (process.platform === 'darwin') return path.join(home, 'Library', 'Application Support')
  if (process.platform === 'win32') return process.env.APPDATA ?? path.join(home, 'AppData', 'Roaming')
  return process.env.XDG_CONFIG_HOME || path.join(home, '.config')
}

export class Lifecycle implements AppLifecycle {
  readonly packaged: boolean
  readonly version: string
  readonly secondInstance = new Signal()
  readonly activate = new Signal()
  readonly allWindowsClosed = new Signal()
  readonly #quitRequest = new Signal<[{ hold(): void }]>()
  readonly onSecondInstance = this.secondInstance.on
  readonly onActivate = this.activate.on
  readonly onAllWindowsClosed = this.allWindowsClosed.on
  readonly onQuitRequest = this.#quitRequest.on
  readonly paths: AppLifecycle['paths']
  name: string
  readonly #settings: LifecycleSettings
  readonly #lock = new InstanceLock()
  #ready = false
  #ending = false

  constructor(settings: LifecycleSettings) {
    this.#settings = settings
    this.packaged = settings.packaged
    this.version = settings.version
    this.name = settings.name
    this.paths = this.#paths()
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => this.quit())
  }

  #paths(): AppLifecycle['paths'] {
    const appData = applicationData()
    const isReady = () => this.#ready
    const nameNow = () => this.name
    let chosen: string | undefined
    return {
      appData,
      get userData() {
        return chosen ?? path.join(appData, nameNow())
      },
      set userData(folder) {
        if (isReady()) throw new Error('The user-data folder is chosen before the application is ready.')
        chosen = folder
      },
      get logs() {
        return process.platform === 'darwin'
          ? path.join(os.homedir(), 'Library', 'Logs', nameNow())
          : path.join(this.userData, 'logs')
      },
    }
  }

  switchValue(name: string): string {
    const start = `--${name}=`
    return this.#settings.argv.find(argument => argument.startsWith(start))?.slice(start.length) ?? ''
  }

  tryInstanceLock(): boolean {
    const { userData } = this.paths
    const wake = () => {
      this.secondInstance.emit()
      // Without a dock icon of its own, launching it again is how a founder wakes an application without windows.
      if (process.platform === 'darwin') this.activate.emit()
    }
    return this.#lock.take(userData, wake, this.#settings.hasWindow)
  }

  async whenReady(): Promise<void> {
    if (this.#ready) return
    this.#ready = true
    this.#settings.prepare()
  }

  quit(): void {
    if (this.#ending) return
    let held = false
    this.#quitRequest.emit({
      hold() {
        held = true
      },
    })
    if (held) return
    this.#ending = true
    this.#settings.close().finally(() => process.exit(0))
  }

  exit(code: number): void {
    process.exit(code)
  }
}
