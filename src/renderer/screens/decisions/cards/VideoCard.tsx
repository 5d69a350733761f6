import { Link } from 'react-router'
import styles from '../actions.module.css'
import type { CardProps } from './cards.ts'

/** A paid request is read where it was made: in its scene, or among the assets. */
export function VideoCard({ payload: { request }, item }: CardProps<'generate_media'>) {
  const { studioProjectId: project, studioSceneId: scene } = request
  const generation = encodeURIComponent(item.id)
  const place =
    project && scene
      ? `/video/${encodeURIComponent(project)}?scene=${encodeURIComponent(scene)}&generation=${generation}`
      : `/assets?generation=${generation}`
  return (
    <>
      <p>{item.detail}</p>
      <Link to={place} className={styles.review}>
        Review the request →
      </Link>
    </>
  )
}
