import type { SystemShell } from '@quorvane/desktop-platform'
import { z } from 'zod'
import type { NativeRuntime } from '../runner/native-runtime.ts'
import type { DesktopGate } from '../security/gate.ts'
import type { FileLog } from './file-log.ts'
import type { RecentRun } from './recent-runs.ts'
import { redact } from './redaction.ts'
import { type DiagnosticsInput, renderDiagnostics } from './report.ts'

export function registerDiagnosticsIpc(deps: {
  gate: DesktopGate
  system: SystemShell
  fileLog: FileLog | null
  probe: NativeRuntime['probeNativeRuntime']
  recentRuns(workspaceSlug: string | undefined): Promise<RecentRun[] | { error: string }>
  /** The rest of the report, as it stands at the moment of copying. */
  device(): Omit<DiagnosticsInput, 'probes' | 'recentRuns' | 'logPath' | 'now'>
}) {
  const slug = z.string().optional().catch(undefined)

  deps.gate.handleDesktopIpc('diagnostics:copy', [slug], async workspaceSlug => {
    const probes = await Promise.all([deps.probe('claude'), deps.probe('codex')])
    const recentRuns = await deps.recentRuns(workspaceSlug)
    const device = deps.device()
    const logPath = deps.fileLog?.path ?? '(no log file)'
    const text = redact(renderDiagnostics({ ...device, probes, recentRuns, logPath }), device.homeDir)
    await deps.system.copyText(text)
    return { bytes: text.length }
  })

  deps.gate.handleDesktopIpc('diagnostics:openLogs', [], async () => {
    if (!deps.fileLog) throw new Error('No log folder on this Mac.')
    // Best effort: the system says nothing reliable about whether a file browser came up.
    await deps.system.openFolder(deps.fileLog.dir).catch(() => {})
  })
}
