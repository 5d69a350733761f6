import { Plus } from 'lucide-react'
import { memo } from 'react'
import { Link, useNavigate } from 'react-router'
import { moveByArrows } from '../../components/arrow-keys.ts'
import { Button } from '../../components/Button.tsx'
import { Chip } from '../../components/Chip.tsx'
import { useGradualLength } from '../../components/gradual-length.ts'
import { PageTitle } from '../../components/PageTitle.tsx'
import { ReadState } from '../../components/ReadState.tsx'
import type { BoardMission } from '../../data/initiatives.model.ts'
import { useMissionBoard } from '../../data/mission-board.data.ts'
import styles from './Missions.module.css'

const CARD_HEIGHT = 92
const STAGES = ['Plan', 'Execute', 'Release', 'Observe'] as const

/** The board: every initiative under the stage it has reached. */
export function Missions() {
  const { missions, ...state } = useMissionBoard()
  const navigate = useNavigate()
  return (
    <>
      <PageTitle
        title="Initiatives"
        right={
          <Button variant="primary" onClick={() => navigate('/initiatives/new')}>
            <Plus aria-hidden="true" />
            New Initiative
          </Button>
        }
      />
      <ReadState
        {...state}
        empty={
          missions.length === 0 && 'Initiatives will stand here, from plan to result. Start the first one.'
        }
      >
        <div className={styles.board}>
          {STAGES.map(stage => (
            <Stage key={stage} stage={stage} missions={missions.filter(mission => mission.stage === stage)} />
          ))}
        </div>
      </ReadState>
    </>
  )
}

function Stage({ stage, missions }: { stage: string; missions: BoardMission[] }) {
  const drawn = useGradualLength(missions.length)
  const missing = missions.length - drawn
  return (
    <section aria-label={stage} className={styles.stage}>
      <h2>
        {stage} <span>{missions.length}</span>
      </h2>
      <ul onKeyDown={moveByArrows}>
        {missions.slice(0, drawn).map(mission => (
          <Card key={mission.id} mission={mission} />
        ))}
        {/* Keeps the board's height, so that going back finds its place. */}
        {missing > 0 && <li aria-hidden="true" style={{ height: missing * CARD_HEIGHT }} />}
      </ul>
    </section>
  )
}

const Card = memo(function Card({ mission }: { mission: BoardMission }) {
  const { id, title, summary, activity, pendingApprovals } = mission
  return (
    <li className={styles.card}>
      <Link to={`/initiatives/${id}`}>
        <span className={styles.title}>{title}</span>
        {summary && <span className={styles.summary}>{summary}</span>}
        <span className={styles.state}>
          {activity}
          {pendingApprovals > 0 && <Chip tone="amb">{pendingApprovals} to approve</Chip>}
        </span>
      </Link>
    </li>
  )
})
