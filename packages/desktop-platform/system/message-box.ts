import type { Dialogs } from '../platform.ts'
import { runTool } from './run-tool.ts'

type Message = Parameters<Dialogs['message']>[0]

/** A message without a window to stand in. With several buttons the last one is what closing the box means. */
export async function standaloneMessage({ kind, message, buttons }: Message): Promise<number> {
  const last = buttons.length - 1
  if (process.platform === 'darwin') {
    const script = `on run argv
set answer to display dialog (item 1 of argv) buttons (items 2 thru -1 of argv) default button 1
return button returned of answer
end run`
    const result = await runTool('osascript', ['-e', script, message, ...buttons])
    return Math.max(0, buttons.indexOf(result?.output.trim() ?? ''))
  }
  if (process.platform === 'win32') {
    const script =
      "Add-Type -AssemblyName System.Windows.Forms; [void][Windows.Forms.MessageBox]::Show($env:QUORVANE_MESSAGE, 'Quorvane')"
    await runTool('powershell', ['-NoProfile', '-Command', script], { QUORVANE_MESSAGE: message })
    return last
  }
  const [first = 'OK', ...others] = buttons
  const shape = others.length === 0 ? [`--${kind}`] : ['--question', `--cancel-label=${others.at(-1)}`]
  const extra = others.slice(0, -1).map(label => `--extra-button=${label}`)
  const args = [...shape, '--no-markup', `--text=${message}`, `--ok-label=${first}`, ...extra]
  const result = await runTool('zenity', args)
  if (!result) {
    console.warn(`[desktop] ${message}`)
    return last
  }
  if (result.code === 0) return 0
  const named = buttons.indexOf(result.output.trim())
  return named === -1 ? last : named
}
