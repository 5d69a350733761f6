import type { StudioSettings, StudioSnapshot } from '@shared/studio/generation.ts'
import { projectToOpen } from '@shared/studio/open-project.ts'
import type { ProjectSummary, WorkspacePageEntry } from '@shared/studio/project.ts'
import { useEffect, useEffectEvent, useState } from 'react'
import { useLocation, useSearchParams } from 'react-router'
import type { ColorMode } from '../../lib/color-mode.ts'
import { keepChoice, type PageChoice, selectedEntry } from './page-choice.ts'
import { isDarkMember } from './project-view.ts'
import { bridge } from './studio/bridge.ts'
import { type Studio, useSnapshot } from './studio/snapshot.ts'

/** A choice whose saving fails stays in force for the rest of the visit. */
export const saveSettings = (patch: { [Name in keyof StudioSettings]: StudioSettings[Name] | null }) => {
  bridge()
    .setSetting(patch)
    .catch(() => {})
}

/** The project and page that are open, and the colour mode that follows the page. */
export function useOpenProject({ snapshot, chosen, choose }: Studio) {
  const { projects, settings } = snapshot
  const [choices, setChoices] = useState<Record<string, PageChoice>>({})
  const [mode, setMode] = useState<ColorMode>('light')

  const isRead = ({ id }: ProjectSummary) => Object.hasOwn(snapshot.pages, id)
  const wanted = projectToOpen(projects, chosen, settings.activeProject) ?? null
  // Until its pages have been read, the project before stays open.
  const project = wanted && !isRead(wanted) ? (projects.find(isRead) ?? wanted) : wanted
  const pages = (project && snapshot.pages[project.id]) || NO_PAGES
  const before = project ? choices[project.id] : undefined
  const [followed, setFollowed] = useState<WorkspacePageEntry | null>(null)
  const named = before && before.pageId === followed?.id ? followed.page?.id : undefined
  const choice = project && keepChoice(before, pages, settings.activePages?.[project.id], named)
  if (project && choice && choice !== before) setChoices({ ...choices, [project.id]: choice })
  const selectedPage = selectedEntry(choice, pages)

  if (selectedPage?.id !== followed?.id || selectedPage?.page?.id !== followed?.page?.id) {
    setFollowed(selectedPage)
    if (selectedPage?.id !== followed?.id && selectedPage?.colorModes)
      setMode(isDarkMember(selectedPage) ? 'dark' : 'light')
  }

  return {
    project,
    pages,
    selectedPage,
    /** The page that shows. */
    visiblePage: selectedPage ?? pages[0] ?? null,
    mode,
    setMode,
    /** Opens a project and remembers it; once it is gone, the first one is open. */
    openProject(projectId: string) {
      saveSettings({ activeProject: projectId })
      return choose(projectId)
    },
    /** Also takes a page that was just made and isn't listed yet; for the project that made it, open or not. */
    selectPage(pageId: string, projectId = project?.id) {
      if (!projectId) return
      const listed = snapshot.pages[projectId]?.some(({ id }) => id === pageId)
      const current = choices[projectId]?.pageId ?? null
      const next = { ...choices, [projectId]: listed ? { pageId } : { pageId, before: current } }
      setChoices(all => ({ ...all, [projectId]: next[projectId]! }))
      const chosen = Object.entries(next).map(([id, { pageId }]) => [id, pageId])
      saveSettings({ activePages: { ...settings.activePages, ...Object.fromEntries(chosen) } })
    },
  }
}

const NO_PAGES: StudioSnapshot['pages'][string] = []

/** The project named in the address opens each time that somebody is led there, as soon as the studio lists it. */
export function useStudio() {
  const requested = useSearchParams()[0].get('project')
  const { key } = useLocation()
  const studio = useSnapshot(requested)
  const { snapshot, chosen, choose } = studio
  const isListed = snapshot?.projects.some(({ id }) => id === requested) ?? false
  const open = useEffectEvent((projectId: string) => {
    saveSettings({ activeProject: projectId })
    if (projectId !== chosen) void choose(projectId)
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever is led here again may have chosen another one since
  useEffect(() => {
    if (requested && isListed) open(requested)
  }, [requested, isListed, key])
  return studio
}
