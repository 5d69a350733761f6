export interface WorkspaceRecord {
  id: string
  slug: string
  name: string
  logoUrl: string | null
  /** None while the workspace's setup is unfinished. */
  setupCompletedAt: string | null
}

/** What the founder sets for a whole workspace. */
export interface WorkspaceSettings extends WorkspaceRecord {
  /** Folders that its agents work in; the first is the default. */
  workingDirectories: string[]
}

/** How many records each optional studio holds. */
export interface SurfaceCounts {
  video: number
  assets: number
  growth: number
  sales: number
}

export interface WorkspaceSetup {
  conversationId: string
  intakeId: string | null
  completedAt: string | null
  briefs: { artifactId: string; versionId: string; title: string; brief: string; capability: string }[]
  builds: { id: string; title: string; status: string; route: string }[]
}

export interface CompanyWebsite {
  website: string
  name: string
  /** The site's icon as a data address. */
  logo: string | null
}

export type WebsiteReader = (website: string) => Promise<CompanyWebsite>
