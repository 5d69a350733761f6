import { Link } from 'react-router'
import { Fact, Facts } from '../../../components/Facts.tsx'
import { ExactText } from '../../../components/markdown/ExactText.tsx'
import { SeenText } from '../../../components/SeenText.tsx'
import words from '../../../components/words.module.css'
import { Covers } from './Covers.tsx'
import type { CardProps } from './card-props.ts'

export const BuildCard = ({
  payload: { description, outcome, acceptanceCriteria, design, workingDirectory, workItemId },
  item,
}: CardProps<'start_build'>) => (
  <Covers
    item={item}
    link={{ to: `/product/${encodeURIComponent(workItemId)}`, label: 'Open the item' }}
    words={
      <Facts>
        <Fact label="Task">
          <ExactText lite md={description || '—'} />
        </Fact>
        {outcome.trim() && (
          <Fact label="Outcome">
            <ExactText lite md={outcome} />
          </Fact>
        )}
        <Fact label="Acceptance criteria">
          <ExactText lite md={acceptanceCriteria || '—'} />
        </Fact>
        {design && (
          <Fact label="Design">
            <SeenText prose text={design.title} />
          </Fact>
        )}
        <Fact label="Folder">
          {workingDirectory ? (
            <code>
              <SeenText text={workingDirectory} />
            </code>
          ) : (
            <>
              None chosen, so its files would lie in a hidden one.{' '}
              {item.missionId && (
                <Link to={`/initiatives/${encodeURIComponent(item.missionId)}`} className={words.link}>
                  Choose one at the top of its Initiative
                </Link>
              )}
            </>
          )}
        </Fact>
      </Facts>
    }
  />
)
