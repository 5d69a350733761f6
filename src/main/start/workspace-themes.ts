/*
 * Connects a visual language publisher to the studio services of each workspace. The returned
 * function takes a slug and returns without waiting; the publisher gets callbacks that
 * fingerprint, collect and upload, and each looks its workspace up by slug when called. A failure
 * ends as a console warning, so callers never learn of it.
 */
import { collectVisualLanguage } from '@quorvane/studio'
import { createVisualLanguagePublisher, visualLanguageFingerprint } from '../runner/visual-language.ts'
import type { StudioServices } from '../storage/workspace-studio.ts'

/** Gives the function that sends a workspace's theme to the API server in the background, when it changed. */
export function publishWorkspaceThemes({
  servicesFor,
  upload,
}: {
  servicesFor(workspaceSlug: string): StudioServices
  upload(workspaceSlug: string, language: unknown): Promise<void>
}) {
  const activeTheme = (slug: string) => servicesFor(slug).themeAuthorityFor(slug).active()
  const publisher = createVisualLanguagePublisher({
    async fingerprint(slug) {
      // Without an active theme the revision is null, and the list of sets still goes into the
      // fingerprint.
      const revision = activeTheme(slug)?.metadata.revision ?? null
      return visualLanguageFingerprint(revision, servicesFor(slug).workspaceStore.listSets())
    },
    collect(slug) {
      const { host, studioStore, workspaceStore: store } = servicesFor(slug)
      return collectVisualLanguage({
        store,
        studioStore,
        workspaceSlug: slug,
        activeTheme: activeTheme(slug),
        execute: host.execute,
      })
    },
    put: upload,
  })
  return (slug: string) => {
    // Nobody awaits this promise, so without the catch a failed upload would become an unhandled
    // rejection.
    publisher.publish(slug).catch(error => {
      console.warn(
        `[desktop] Visual language not published: ${error instanceof Error ? error.message : error}`,
      )
    })
  }
}
