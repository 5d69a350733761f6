import { Link } from 'react-router'
import { displayCase } from '../../../../lib/display-case.ts'
import { FramedAsset } from '../../../creative/embed.ts'
import { useInRoom } from '../in-room.ts'
import { DesignTiles } from './DesignTiles.tsx'
import styles from './drawer.module.css'

function routeOf({ id, kind }: { id: string; kind: string }): string {
  const ref = encodeURIComponent(id)
  if (kind === 'SALES') return `/sales/${ref}`
  if (kind === 'CASE') return `/operations/cases/${ref}`
  return kind === 'MEASUREMENT' ? `/insights?snapshot=${ref}` : `/artifacts/${ref}`
}

function kindLabel(kind: string): string {
  const words = displayCase(kind)
  return words.charAt(0).toUpperCase() + words.slice(1)
}

export function ArtifactsPanel() {
  const { artifacts, assets } = useInRoom().mission
  return (
    <>
      <section aria-label="Artifacts">
        <h3 className={styles.caption}>Artifacts</h3>
        {artifacts.length === 0 && <p className={styles.dim}>None yet</p>}
        {artifacts.map(artifact => (
          <Link key={artifact.id} to={routeOf(artifact)} className={styles.row}>
            <span className={styles.words} title={artifact.title}>
              {artifact.title}
            </span>
            <span className={styles.dim}>{kindLabel(artifact.kind)} →</span>
          </Link>
        ))}
      </section>
      {assets.length > 0 && (
        <section aria-label="Assets">
          <h3 className={styles.caption}>Assets</h3>
          <ul className={styles.assets}>
            {assets.map(asset => (
              <li key={asset.id}>
                <FramedAsset asset={asset} />
                <span title={asset.title}>{asset.title}</span>
              </li>
            ))}
          </ul>
        </section>
      )}
      <DesignTiles panel="Artifacts" />
    </>
  )
}
