// For the tests of the Design screen: the whole screen over a studio of answers.
import type { DesktopBridge } from '@shared/bridge.ts'
import type { StudioSnapshot } from '@shared/studio/generation.ts'
import type { ProjectSummary } from '@shared/studio/project.ts'
import type { Answers } from '../../testing/api-stub.ts'
import { stubDesktop } from '../../testing/desktop-stub.ts'
import { READY_RUNTIMES } from '../../testing/records.ts'
import { renderScreen } from '../../testing/render-screen.tsx'
import { Design } from './Design.tsx'

/**
 * A project without draft or checkpoint, named like its id. The extra fields are spread last and
 * win. OffTheme asks nothing about it until a test gives it a headCheckpoint.
 */
export const projectNamed = (id: string, more: Partial<ProjectSummary> = {}): ProjectSummary => ({
  id,
  name: id,
  createdAt: '2026-01-01T10:00:00.000Z',
  updatedAt: '2026-01-01T10:00:00.000Z',
  reviewStatus: 'passed',
  draft: null,
  headCheckpoint: null,
  ...more,
})

/**
 * With source and proposal null, the drawer says "No theme yet" and shows no proposal.
 */
export const NO_THEME: StudioSnapshot['theme'] = {
  revision: null,
  source: null,
  fontFaces: [],
  proposal: null,
  codebases: [],
  run: { running: false, error: null },
}

export const COMPANY = {
  design: { workspaceSlug: 'northwind', documentId: 'd', revision: 'r', markdown: '# Calm' },
  context: null,
}

interface Given {
  snapshot?: Partial<StudioSnapshot>
  studio?: Partial<DesktopBridge['studio']>
  answers?: Answers
}

/**
 * Renders the whole Design screen over stubbed studio and API answers. What a test gives is spread
 * over the defaults at the top level only, so a given theme replaces NO_THEME as a whole.
 */
export function openDesign({ snapshot: changed, studio, answers }: Given = {}) {
  const snapshot: StudioSnapshot = {
    theme: NO_THEME,
    projects: [projectNamed('set-a')],
    pages: {},
    models: [{ id: 'codex:gpt-6.2-sol', provider: 'codex', cap: 1, vision: true, note: '' }],
    media: [],
    model: 'codex:gpt-6.2-sol',
    settings: { effort: 'low' },
    ready: true,
    ...changed,
  }
  const { push } = stubDesktop({
    studio: {
      // Cloned at each read: a test may change the returned snapshot, and the screen sees it at
      // its next read and not before, since the two share no objects.
      snapshot: async () => structuredClone(snapshot),
      conversation: async () => [],
      readPage: async () => '<p>Page</p>',
      watchProject: async () => {},
      unwatchProject: async () => {},
      setSetting: async () => {},
      screensOffTheme: async () => [],
      ...studio,
    },
  })
  const shown = renderScreen(<Design />, {
    getStudioCompanyContext: COMPANY,
    getNativeRuntimes: READY_RUNTIMES,
    listWorkspaceDesigns: [],
    ...answers,
  })
  /** What the next read finds. */
  return { ...shown, push, snapshot }
}
