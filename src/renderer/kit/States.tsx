import { Button } from '../components/Button.tsx'
import { LoadingIndicator } from '../components/LoadingIndicator.tsx'
import { Notice } from '../components/Notice.tsx'
import { Empty, ReadState } from '../components/ReadState.tsx'
import { SaveState, type Saving } from '../components/SaveState.tsx'
import { Section } from '../components/Section.tsx'
import { Skeleton } from '../components/Skeleton.tsx'
import styles from './KitPage.module.css'

const read = { loading: false, error: null, retry() {}, children: null }
const SAVING: Saving[] = ['saved', 'unsaved', 'saving', 'failed']

export const States = () => (
  <>
    <Section label="Nothing yet">
      <ReadState
        {...read}
        empty={
          <Empty action={<Button>New Initiative</Button>}>
            Initiatives will stand here, from plan to result.
          </Empty>
        }
      />
    </Section>
    <Section label="Not read">
      <ReadState {...read} error="Quorvane could not reach its server." empty="" />
    </Section>
    <Section label="Waiting">
      <Skeleton rows={3} />
      <div className={styles.row}>
        Compact <LoadingIndicator compact />
        {SAVING.map(state => (
          <SaveState key={state} state={state} />
        ))}
      </div>
    </Section>
    <Section label="Notices">
      <Notice actions={<Button size="small">Open</Button>}>
        Part of an approved plan, so its requirements are locked.
      </Notice>
    </Section>
  </>
)
