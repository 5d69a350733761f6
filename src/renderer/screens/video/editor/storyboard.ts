// What can be done with the scenes of a storyboard. Each answers the scenes anew.
import { MOST_TAKES, newVideoScene, type VideoScene } from '@quorvane/operating-contracts'

type Scenes = readonly VideoScene[]

export const added = (scenes: Scenes, id: string) => [...scenes, newVideoScene(id, scenes.length + 1)]

/** The copy stands right behind the scene. */
export const duplicated = (scenes: Scenes, scene: VideoScene, id: string) =>
  scenes.flatMap(each =>
    each.id === scene.id
      ? [each, { ...structuredClone(each), id, title: `${each.title.slice(0, 150)} copy` }]
      : [each],
  )

export const without = (scenes: Scenes, id: string) => scenes.filter(scene => scene.id !== id)

export const changed = (scenes: Scenes, id: string, fields: Partial<VideoScene>) =>
  scenes.map(scene => (scene.id === id ? ({ ...scene, ...fields } as VideoScene) : scene))

/** One place earlier or later; the same order at either end. */
export function moved(scenes: Scenes, id: string, by: -1 | 1): VideoScene[] {
  const next = [...scenes]
  const from = next.findIndex(scene => scene.id === id)
  const [scene, neighbour] = [next[from], next[from + by]]
  if (scene && neighbour) {
    next[from] = neighbour
    next[from + by] = scene
  }
  return next
}

/** Selects a take from its start to its end, and adds it when the scene doesn't have it; null when it has too many. */
export function withTake({ mediaIds }: VideoScene, mediaId: string): Partial<VideoScene> | null {
  const takes = [...new Set([...mediaIds, mediaId])]
  if (takes.length > MOST_TAKES) return null
  return { mediaIds: takes, selectedMediaId: mediaId, trimStartSeconds: 0, trimEndSeconds: null }
}
