export interface ArtifactDocument {
  id: string
  title: string
  /** "document", "studio_design_handoff" and others; some have screens of their own. */
  type: string
  /** Markdown, or a hand-off's JSON text. */
  content: string
  updatedAt: string
}

export interface ArtifactVersion {
  id: string
  createdAt: string
  source: 'initial' | 'user_edit' | 'agent_run'
  /** Why it was saved, in Markdown. */
  reason: string | null
  shortHash: string
}

export interface ArtifactVersionDetail extends Omit<ArtifactVersion, 'shortHash'> {
  previousContent: string
  newContent: string
}
