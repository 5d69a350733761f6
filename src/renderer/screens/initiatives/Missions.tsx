/*
 * Lays initiatives out as a board with one column per stage, and offers a button that opens the
 * form for a new one. useMissionBoard gives the missions together with their load state. The state
 * goes to ReadState, which wraps the board, and the missions are split by stage on each render.
 */
import { Plus } from 'lucide-react'
import { useNavigate } from 'react-router'
import { Button } from '../../components/Button.tsx'
import { Board } from '../../components/board/Board.tsx'
import { Chip } from '../../components/Chip.tsx'
import { PageTitle } from '../../components/PageTitle.tsx'
import { ReadState } from '../../components/ReadState.tsx'
import type { BoardMission } from '../../data/initiatives.model.ts'
import { useMissionBoard } from '../../data/mission-board.data.ts'
import styles from './Missions.module.css'

/**
 * Sets the order of the columns and serves as their ids and titles. The strings must equal
 * mission.stage exactly, because a mission with another stage would land in no column.
 */
const STAGES = ['Plan', 'Execute', 'Release', 'Observe'] as const

/** The board: every initiative under the stage it has reached. */
export function Missions() {
  // All but the missions is load state, passed on whole to ReadState.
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
        skeleton={{ shape: 'board', rows: 4 }}
        empty={
          missions.length === 0 && 'Initiatives will stand here, from plan to result. Start the first one.'
        }
      >
        <Board
          label="Initiatives by stage"
          columns={STAGES.map(stage => ({
            id: stage,
            title: stage,
            items: missions.filter(mission => mission.stage === stage),
          }))}
          itemId={mission => mission.id}
          to={mission => `/initiatives/${mission.id}`}
          card={card}
        />
      </ReadState>
    </>
  )
}

/**
 * The chip needs a count above 0. Testing the bare number instead would make React print the 0.
 */
const card = ({ title, summary, activity, pendingApprovals }: BoardMission) => (
  <>
    <span className={styles.title}>{title}</span>
    {summary && <span className={styles.summary}>{summary}</span>}
    <span className={styles.state}>
      {activity}
      {pendingApprovals > 0 && <Chip tone="amb">{pendingApprovals} to approve</Chip>}
    </span>
  </>
)
