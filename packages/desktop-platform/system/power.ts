import { type ChildProcess, spawn } from 'node:child_process'
import type { Power } from '../platform.ts'
import { Signal } from '../signals.ts'

const WINDOWS_BLOCKER = `Add-Type -Name Power -Namespace Quorvane -MemberDefinition '[DllImport("kernel32.dll")] public static extern uint SetThreadExecutionState(uint flags);'
[void][Quorvane.Power]::SetThreadExecutionState(2147483649)
[void][Console]::In.ReadToEnd()`

/** GNOME sends the machine to sleep by its own clock, and heeds only who asked its session. */
const LINUX_BLOCKER = 'gnome-session-inhibit --app-id Quorvane --reason "$0" --inhibit suspend cat || cat'

/** Each ends with its input, so none outlives this process, however that ends. */
function blocker(reason: string): [string, string[]] {
  if (process.platform === 'darwin') return ['caffeinate', ['-i', '-w', String(process.pid)]]
  if (process.platform === 'win32') return ['powershell', ['-NoProfile', '-Command', WINDOWS_BLOCKER]]
  const lock = ['--what=idle', '--who=Quorvane', `--why=${reason}`, '--mode=block']
  return ['systemd-inhibit', [...lock, 'sh', '-c', LINUX_BLOCKER, reason]]
}

const LINUX_SLEEP_NEWS =
  'gdbus monitor --system --dest org.freedesktop.login1 --object-path /org/freedesktop/login1 & cat >/dev/null; kill $!'

const TICK = 5000
/** Timers stand still while the machine sleeps: a tick that comes this late has slept through. */
const SLEPT = 20_000

export class SystemPower implements Power {
  readonly #suspend = new Signal()
  readonly #resume = new Signal()
  #asleep = false
  #watching = false

  readonly onSuspend = (listener: () => void) => {
    this.#watch()
    return this.#suspend.on(listener)
  }

  readonly onResume = (listener: () => void) => {
    this.#watch()
    return this.#resume.on(listener)
  }

  blockSuspension(reason: string): () => void {
    const [program, args] = blocker(reason)
    const child = spawn(program, args, { stdio: ['pipe', 'ignore', 'ignore'] })
    child.on('error', () => console.warn(`[desktop] ${program} is missing: this computer may go to sleep.`))
    child.stdin.on('error', () => {})
    child.unref()
    return () => void child.kill()
  }

  #watch(): void {
    if (this.#watching) return
    this.#watching = true
    let last = Date.now()
    setInterval(() => {
      const late = Date.now() - last - TICK
      last = Date.now()
      if (late < SLEPT || this.#asleep) return
      this.#sleep()
      this.#wake()
    }, TICK).unref()
    if (process.platform === 'linux') this.#followLogin()
  }

  /** Linux also tells beforehand. */
  #followLogin(): void {
    const child: ChildProcess = spawn('sh', ['-c', LINUX_SLEEP_NEWS], { stdio: ['pipe', 'pipe', 'ignore'] })
    child.on('error', () => {})
    child.stdin?.on('error', () => {})
    child.stdout?.setEncoding('utf8').on('data', (text: string) => {
      if (/PrepareForSleep \(true/.test(text)) this.#sleep()
      if (/PrepareForSleep \(false/.test(text)) this.#wake()
    })
    child.unref()
    ;(child.stdout as unknown as { unref?(): void })?.unref?.()
  }

  #sleep(): void {
    if (this.#asleep) return
    this.#asleep = true
    this.#suspend.emit()
  }

  #wake(): void {
    if (!this.#asleep) return
    this.#asleep = false
    this.#resume.emit()
  }
}
