import { Covers } from './Covers.tsx'
import type { CardProps } from './card-props.ts'

/** A paid request is read where it was made: in its scene, or among the assets. */
export function VideoCard({ payload: { request }, item }: CardProps<'generate_media'>) {
  const { studioProjectId: project, studioSceneId: scene } = request
  const generation = encodeURIComponent(item.id)
  const place =
    project && scene
      ? `/video/${encodeURIComponent(project)}?scene=${encodeURIComponent(scene)}&generation=${generation}`
      : `/assets?generation=${generation}`
  return (
    <Covers outline item={item} link={{ to: place, label: 'Review the request →' }}>
      <p>{item.detail}</p>
    </Covers>
  )
}
