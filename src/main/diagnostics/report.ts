import type { RuntimeProbe } from '@quorvane/native-runtime'
import type { UpdateState } from '@shared/updates.ts'
import type { RecentRun } from './recent-runs.ts'

export interface DiagnosticsInput {
  appVersion: string
  platform: string
  osVersion: string
  arch: string
  apiOrigin: string
  deviceId: string
  runnerStatus: string
  runnerBusy: boolean
  keepAwake: boolean
  updateState: UpdateState
  probes: RuntimeProbe[]
  recentRuns: RecentRun[] | { error: string }
  logPath: string
  homeDir: string
  now?: Date
}

function time(value: unknown): string {
  if (!value) return '-'
  const read = new Date(value as string)
  return Number.isNaN(read.getTime()) ? String(value) : read.toISOString()
}

function probeEntry({ engine, state, version, path, detail }: RuntimeProbe): string {
  return `- ${engine}: ${state}${version ? ` ${version}` : ''}${path ? ` at ${path}` : ''}\n  ${detail}`
}

function runEntry(run: RecentRun): string {
  const from = run.triggerSource ? `/${run.triggerSource}` : ''
  const reason = run.exitReason ? ` (${run.exitReason})` : ''
  const error = run.error ? `\n  ${run.error}` : ''
  return `- ${time(run.createdAt)} ${run.provider}${from} ${run.status}${reason} finished ${time(run.finishedAt)} ${run.id}${error}`
}

function runEntries(runs: DiagnosticsInput['recentRuns']): string[] {
  if ('error' in runs) return [`- unavailable: ${runs.error}`]
  return runs.length ? runs.map(runEntry) : ['- none']
}

/** The report as plain text, before anything is taken out of it. */
export function renderDiagnostics(input: DiagnosticsInput): string {
  const { status, nextVersion, message } = input.updateState
  return [
    `Quorvane diagnostics · ${(input.now ?? new Date()).toISOString()}`,
    `App ${input.appVersion} · ${input.platform} ${input.osVersion} (${input.arch})`,
    `API ${input.apiOrigin}`,
    `Device ${input.deviceId}`,
    `Runner ${input.runnerStatus}${input.runnerBusy ? ' · busy' : ''} · keep awake ${input.keepAwake ? 'on' : 'off'}`,
    `Update ${status}${nextVersion ? ` → ${nextVersion}` : ''}${message ? ` · ${message}` : ''}`,
    `Log ${input.logPath}`,
    '',
    'CLIs',
    ...input.probes.map(probeEntry),
    '',
    'Recent runs',
    ...runEntries(input.recentRuns),
  ].join('\n')
}
