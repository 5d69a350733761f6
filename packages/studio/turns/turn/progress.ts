import type { WorkspacePhase } from '@shared/studio/generation.ts'
import type { CreatorEvent } from '../../author/index.ts'
import { redactDiagnosticText } from '../../redaction/redact.ts'

/** What the founder reads of the author's and the host's work while a turn runs. */
export function progressOf(event: CreatorEvent): { phase: WorkspacePhase; note: string } {
  switch (event.type) {
    case 'preview':
      return { phase: 'previewing', note: `Previewing ${redactDiagnosticText(event.sourcePath)}` }
    case 'warning':
      return { phase: 'repairing', note: redactDiagnosticText(event.message) }
    case 'workspace_changed': {
      const { length } = event.paths
      return { phase: 'editing', note: `Updated ${length} workspace file${length === 1 ? '' : 's'}` }
    }
    case 'context_compacted':
      return { phase: 'editing', note: 'Context compacted' }
    case 'status':
      return { phase: phaseOfNote(event.note.toLowerCase()), note: redactDiagnosticText(event.note) }
  }
}

const PHASES: readonly (readonly [words: RegExp, phase: WorkspacePhase])[] = [
  [/\breview/, 'reviewing'],
  [/repair/, 'repairing'],
  [/preview/, 'previewing'],
  [/start/, 'planning'],
]

const phaseOfNote = (note: string): WorkspacePhase =>
  PHASES.find(([words]) => words.test(note))?.[1] ?? 'editing'
