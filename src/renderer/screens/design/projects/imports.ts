/*
 * Runs the import of a design folder and, separately, the reading of an open import's canvases.
 * Both report through the screen's `tell` with a project id, so a note shows only while that
 * project is open, and both refresh the screen after a result.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { useUpsertCompanyDoc } from '../../../data/company-docs.data.ts'
import type { DesignScreen } from '../design-screen.ts'
import { bridge } from '../studio/bridge.ts'
import { useShown } from '../studio/shown.ts'
import { canvasRemarks, importNote, UNREAD_CANVASES } from './project-options.ts'

export function useImportDesign(screen: DesignScreen) {
  const { tell } = screen
  const [importing, setImporting] = useState(false)
  const fileDocument = useUpsertCompanyDoc()
  const shown = useShown()

  const run = async () => {
    if (importing || screen.isLocked()) return
    setImporting(true)
    tell(null)
    try {
      const result = await bridge().importDesign(screen.workspaceSlug)
      // Cancelling says nothing; the previous note was already cleared.
      if (!shown.current || 'cancelled' in result) return
      if (!result.ok) return tell({ remarks: [result.error || 'Import failed'] })
      const note = { text: importNote(result), remarks: result.warnings }
      // Told under the new project's id before that project is open, so the note appears once it
      // is.
      tell(note, result.projectId)
      await screen.refresh()
      if (!shown.current) return
      void screen.openProject(result.projectId)
      const { name, designRulesMarkdown } = result
      // Filing the design rules comes last, and its failure only adds to the note: the import
      // itself has succeeded.
      if (designRulesMarkdown)
        await fileDocument(`Design Rules — ${name}`, designRulesMarkdown, ['design']).catch(() =>
          tell({ ...note, text: `${note.text} · design-doc filing failed` }, result.projectId),
        )
    } catch {
      tell({ remarks: ['Import failed'] })
    } finally {
      setImporting(false)
    }
  }
  return { importing, run }
}

/** Projects whose canvases were read, or are being read, since the application started. */
const decomposedProjects = new Set<string>()

/** An import's canvases are read when it is first open; a read that failed is tried at the next opening. */
export function useImportedCanvases({ project, refresh, generation, tell }: DesignScreen) {
  const projectId = project?.id
  // A turn reads what it changes itself.
  const isFree = project !== null && !project.draft && !generation.busy
  // Zero while a draft or a turn holds the project; when that ends the number changes and the
  // effect runs again.
  const pending = isFree ? (project.canvasesPending ?? 0) : 0
  const read = useEffectEvent(async (id: string) => {
    tell({ text: 'Reading imported canvases…' }, id)
    try {
      const result = await bridge().decomposeImport(id)
      // Forgetting the id allows another try, but not at once: the effect runs again only on a new
      // mount, project or pending count.
      if (!result.ok) decomposedProjects.delete(id)
      tell({ remarks: canvasRemarks(result) }, id)
    } catch {
      decomposedProjects.delete(id)
      tell({ remarks: [UNREAD_CANVASES] }, id)
    }
    await refresh()
  })
  useEffect(() => {
    if (!projectId || pending === 0 || decomposedProjects.has(projectId)) return
    // Marked before the read starts, so a second mount meanwhile doesn't start another.
    decomposedProjects.add(projectId)
    void read(projectId)
  }, [projectId, pending])
}
