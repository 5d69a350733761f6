import type { JsonObject } from '../records.ts'

/** One rendered screen of a design result. */
export interface InitiativeDesignScreen {
  id: string
  name: string
  /** WebP in Base64. */
  image: string
  imageDark: string | null
  /** In pixels, where the frame has a size. */
  width: number | null
  height: number | null
}

/** An initiative's newest design result. */
export interface WorkspaceDesign {
  jobId: string
  title: string
  projectId: string
  checkpoint: number
  /** The initiative that goes by it: none once that is released or closed, or while a newer design is on its way. */
  initiativeId: string | null
}

export interface InitiativeToDesign {
  missionId: string
  /** Its objective and its plan. */
  workspaceContext: string
  /** Where the product's code lies on the founder's device. */
  workingDirectory: string | null
}

/** What a device needs to know to design. */
export interface DesignJobContext {
  job: { title: string; prompt: string; referenceContext?: string }
  /** The nearest hand-off of the requests that this one goes on from; none for a first design. */
  previous: JsonObject | null
  /** The request that it goes on from. */
  previousJobId: string | null
  /** What that one drew is then in no hand-off, but may be on the device. */
  previousFailed: boolean
  initiativeContext: InitiativeToDesign
  companyDesign?: { workspaceSlug: string; markdown: string; documentId: string; revision: string }
  companyContext?: { workspaceSlug: string; markdown: string }
  /** As `putWorkspaceVisualLanguage` stored it. */
  visualLanguage?: JsonObject
}
