// The studio of a workspace is built once, on first use, and everything that needs it gets the same objects.
import { existsSync } from 'node:fs'
import path from 'node:path'
import type { DesktopStorageScope } from './storage-scope.ts'

/** What a request says about the workspace it is for: its slug, one of its projects, or nothing. */
export interface WorkspaceSelector {
  workspaceSlug?: string
  projectId?: string
}

export const isProjectId = (id: string) => /^set-[a-z0-9-]+$/.test(id)

export interface WorkspaceIdentity {
  readonly accountId: string
  readonly workspaceSlug: string
  readonly workspaceRoot: string
  readonly workspaceScoped: true
  /** False once the account signed out, changed, or lost the workspace: results that come then are dropped. */
  isCurrent(): boolean
}

export function createScopedStudioServices<Studio>(
  scope: DesktopStorageScope,
  build: (workspace: WorkspaceIdentity) => Studio,
) {
  const built = new Map<string, Studio>()
  let selected: string | null = null

  function servicesIn(slug: string, workspaceRoot: string): Studio {
    const key = `${workspaceRoot}:${slug}`
    const known = built.get(key)
    if (known) return known
    const studio = build({
      accountId: scope.accountId(),
      workspaceSlug: slug,
      workspaceRoot,
      workspaceScoped: true,
      isCurrent() {
        try {
          return scope.workspaceRoot(slug) === workspaceRoot
        } catch {
          return false
        }
      },
    })
    built.set(key, studio)
    return studio
  }

  function workspaceOf(projectId: string): string {
    if (!isProjectId(projectId)) throw new Error('Invalid project id.')
    const holds = ({ slug }: { slug: string }) =>
      existsSync(path.join(scope.workspaceRoot(slug), 'studio/sets', projectId))
    const workspace = scope.catalog().find(holds)
    if (!workspace) throw new Error('Project is unavailable to the signed-in account.')
    return workspace.slug
  }

  function addressed({ workspaceSlug, projectId }: WorkspaceSelector): string {
    if (workspaceSlug !== undefined) return workspaceSlug
    if (projectId !== undefined) return workspaceOf(projectId)
    scope.accountId()
    const slug = selected && scope.workspaceId(selected) ? selected : scope.catalog()[0]?.slug
    if (!slug) throw new Error('Select a workspace first.')
    return slug
  }

  return {
    /** The services a page asks for; that workspace becomes the selected one. */
    resolve(selector: WorkspaceSelector = {}): Studio {
      const slug = addressed(selector)
      const root = scope.workspaceRoot(slug)
      selected = slug
      return servicesIn(slug, root)
    },
    /** The services for work in the background; the selection stays. */
    forWorkspace: (slug: string): Studio => servicesIn(slug, scope.workspaceRoot(slug)),
    clear() {
      built.clear()
      selected = null
    },
  }
}
