import { expect, it } from 'vitest'
import { missionSummary } from '../testing/records.ts'
import { engineRuntimeLine, runtimeLine } from './runtimes.model.ts'
import {
  currentSessionModel,
  sessionAgentLabel,
  sessionDefaults,
  sessionEfforts,
  sessionModelLabel,
} from './session-models.ts'
import { logoSize } from './workspace-logo.ts'
import { workspaceIntake } from './workspace-setup.model.ts'

it('finds the intake conversation to return to', () => {
  const intake = (id: string, day: number, own = {}) =>
    missionSummary({ id, surface: 'company_setup', createdAt: `2026-03-0${day}T00:00:00.000Z`, ...own })
  const gone = { stage: 'Abandoned' as const }
  expect(workspaceIntake(undefined)).toBeNull()
  expect(workspaceIntake([missionSummary()])).toEqual({
    started: false,
    completed: false,
    discussionId: null,
  })
  expect(workspaceIntake([intake('old', 1), intake('new', 2, gone)])?.discussionId).toBe('old')
  expect(workspaceIntake([intake('first', 1), intake('second', 1)])?.discussionId).toBe('first')
  expect(workspaceIntake([intake('a', 1, { ...gone, intakeCompletedAt: 'x' })])).toEqual({
    started: true,
    completed: true,
    discussionId: null,
  })
})

it('reads the model catalog, retired ids included', () => {
  expect(sessionModelLabel('gpt-5.6-terra')).toBe('GPT 6.2 Sol')
  expect(sessionModelLabel('claude-opus-5')).toBe('Opus 5.5')
  expect(['constructor', '__proto__'].map(currentSessionModel)).toEqual(['constructor', '__proto__'])
  expect(sessionModelLabel('toString')).toBe('toString')
  expect(sessionEfforts('gpt-5.6-terra')).toContain('ultra')
  expect(sessionEfforts('gpt-6-luna')).not.toContain('ultra')
  expect(sessionEfforts('deepseek-flash')).toEqual(['low', 'high', 'max'])
  expect(sessionDefaults('claude', 'basic')).toEqual({ engine: 'claude', model: 'claude-sonnet-5-5' })
  expect(sessionAgentLabel('valueOf')).toBe('Legacy API')
})

const RUNTIMES = {
  availability: 'online' as const,
  executionDevice: null,
  default: null,
  probes: null,
  claude: false,
  codex: true,
  deepseek: false,
}

it('says where agent work can run', () => {
  const offline = { ...RUNTIMES, availability: 'offline' as const }
  expect(runtimeLine(offline, false, true)).toMatch(/^Could not reach Quorvane/)
  expect(runtimeLine(offline, false)).toMatch(/^Connect an execution device/)
  expect(runtimeLine(null, false)).toBe('Checking native runtimes…')
  expect(runtimeLine({ ...RUNTIMES, default: { engine: 'claude', model: 'claude-opus-5' } }, false)).toBe(
    'Setup runs on Opus 5.5',
  )
  expect(engineRuntimeLine(offline, 'codex', false).text).toBe(
    'Open Quorvane on your Mac to run Codex there.',
  )
  expect(engineRuntimeLine(RUNTIMES, 'codex', false)).toEqual({ ready: true, text: null, retry: false })
  expect(engineRuntimeLine(RUNTIMES, 'deepseek', false).text).toMatch(/^Add your DeepSeek API key/)
  const probed = { ...RUNTIMES, probes: { codex: { state: 'outdated', detail: 'Update Codex.' } } }
  expect(engineRuntimeLine(probed, 'codex', false)).toEqual({
    ready: false,
    text: 'Update Codex.',
    retry: true,
  })
})

it('scales a logo', () => {
  expect(logoSize(16, 16, true)).toEqual({ width: 256, height: 256 })
  expect(logoSize(0, 0, true)).toEqual({ width: 256, height: 256 })
  expect(logoSize(1024, 512, false)).toEqual({ width: 256, height: 128 })
  expect(logoSize(100, 50, false)).toEqual({ width: 100, height: 50 })
  expect(() => logoSize(16, 16, false)).toThrow('That image is under 32 pixels.')
})
