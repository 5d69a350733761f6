import type { Power } from '@quorvane/desktop-platform'

const WATCH_MS = 2000

/** Keeps the application from being suspended while work runs on this device. */
export function createKeepAwake(power: Power, wanted: () => boolean) {
  let release: (() => void) | null = null

  function letGo() {
    release?.()
    release = null
  }
  function apply() {
    if (!wanted()) letGo()
    else release ??= power.blockSuspension('Quorvane is working')
  }

  let watch: NodeJS.Timeout | undefined
  return {
    apply,
    watch() {
      watch = setInterval(apply, WATCH_MS)
    },
    stop() {
      clearInterval(watch)
      letGo()
    },
  }
}
