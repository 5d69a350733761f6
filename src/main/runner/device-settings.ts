import { readFile } from 'node:fs/promises'
import path from 'node:path'
import type { DeviceSettings } from '@shared/device.ts'
import { writePrivateFile } from '../storage/atomic-file.ts'

/** What the founder chose for this device. Keep-awake is on until it is switched off. */
export async function openDeviceSettings(userData: string) {
  const file = path.join(userData, 'desktop-settings.json')
  const saved: unknown = await readFile(file, 'utf8')
    .then(JSON.parse)
    .catch(() => null)
  const settings: DeviceSettings = {
    keepAwake: (saved as Partial<DeviceSettings> | null)?.keepAwake !== false,
  }
  let writes: Promise<void> = Promise.resolve()
  return {
    read: (): DeviceSettings => ({ ...settings }),
    /** The choice takes effect at once, also when it cannot be written. */
    async setKeepAwake(value: boolean) {
      settings.keepAwake = value
      // One after the other, so that the last choice is the one that stays.
      const write = () => writePrivateFile(file, JSON.stringify(settings))
      writes = writes.then(write, write)
      await writes
    },
  }
}
