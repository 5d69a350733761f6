/*
 * Assembles what the studio needs from the desktop: a way to run previews off screen, the paths of
 * its resources, the codebases it was given, and the file dialogs. The resource paths are looked
 * up while the host is built, whereas a dialog opens only when the studio calls for it.
 */
import { realpathSync } from 'node:fs'
import path from 'node:path'
import type { DesktopPlatform } from '@quorvane/desktop-platform'
import { executePreviewDocumentOn, rememberPreviews, type StudioHost } from '@quorvane/studio'
import { offscreenPreviewSurfaces } from './preview-surfaces.ts'

const HARNESS = 'resources/studio/quorvane-canvas.js'
/**
 * Counted from the harness's folder: `resources/studio` leads to `resources/tessaloom/templates`.
 */
const TEMPLATES = '../tessaloom/templates'

/** In a build, resources stand beside the folder of the main script; from source, at the top of the repository. */
export function desktopStudioResources(isDev: boolean): StudioHost['resources'] {
  const here = import.meta.dirname
  // The first place that exists wins. From source, the working directory is tried before the
  // places counted from this module.
  const places = isDev
    ? [path.resolve(HARNESS), path.join(here, '../../..', HARNESS), path.join(here, '..', HARNESS)]
    : [path.join(here, '..', HARNESS)]
  for (const place of places) {
    try {
      // Throws for a missing file, which moves the search on. It also follows links, so the
      // templates are sought beside the real harness; their own existence isn't checked here.
      const canvasHarnessPath = realpathSync(place)
      return {
        canvasHarnessPath,
        designTemplatesPath: path.join(path.dirname(canvasHarnessPath), TEMPLATES),
      }
    } catch {
      // The next place.
    }
  }
  throw new Error('The Quorvane canvas harness is unavailable')
}

/** Made once at start-up; a missing harness fails the start. */
export function desktopStudioHost(
  platform: Pick<DesktopPlatform, 'offscreen' | 'dialogs'>,
  isDev: boolean,
  codebases: StudioHost['codebases'],
): StudioHost {
  return {
    execute: rememberPreviews(executePreviewDocumentOn(offscreenPreviewSurfaces(platform.offscreen))),
    resources: desktopStudioResources(isDev),
    codebases,
    dialogs: {
      savePath: defaultName =>
        platform.dialogs.save({
          title: 'Export artboard as PNG',
          defaultName,
          filters: [{ name: 'PNG image', extensions: ['png'] }],
        }),
      async importDirectory() {
        // An empty list, with no folder chosen, becomes null. Of several folders the first counts.
        const [folder = null] = await platform.dialogs.open({
          title: 'Import a Claude Design export',
          button: 'Import',
          kind: 'folders',
        })
        return folder
      },
    },
  }
}
