import { InitiativeAds } from '../../closing/InitiativeAds.tsx'
import { InitiativeBuildCard } from '../builds/InitiativeBuildCard.tsx'
import { useInRoom } from '../in-room.ts'
import styles from './drawer.module.css'

export function BuildsPanel() {
  const { mission, openBuild } = useInRoom()
  return (
    <>
      {mission.builds.map(build => (
        <InitiativeBuildCard key={build.id} build={build} onOpen={openBuild} />
      ))}
      {mission.builds.length === 0 && <p className={styles.dim}>No Builds yet.</p>}
      <InitiativeAds missionId={mission.id} />
    </>
  )
}
