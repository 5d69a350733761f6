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
}
