import { Ellipsis, PanelRight } from 'lucide-react'
import { useState } from 'react'
import { Button, IconButton } from '../components/Button.tsx'
import { Chip } from '../components/Chip.tsx'
import { ComposerTextarea } from '../components/ComposerTextarea.tsx'
import { SelectField } from '../components/fields/SelectField.tsx'
import { TextArea, TextField } from '../components/fields/TextField.tsx'
import { Drawer } from '../components/layout/Drawer.tsx'
import { ListDetail } from '../components/layout/ListDetail.tsx'
import { Editor, Room } from '../components/layout/Room.tsx'
import { Setting, SettingList } from '../components/layout/SettingList.tsx'
import { TopBar } from '../components/layout/TopBar.tsx'
import { List } from '../components/list/List.tsx'
import { ListRow } from '../components/list/ListRow.tsx'
import { Menu, MenuItem } from '../components/Menu.tsx'
import { Notice } from '../components/Notice.tsx'
import { SaveState } from '../components/SaveState.tsx'
import { Section } from '../components/Section.tsx'
import { Switch } from '../components/Switch.tsx'
import styles from './KitPage.module.css'

const CASES = ['When does the harbour open?', 'Refund for March', 'Two masts, one berth', 'Invoice in French']
const back = { to: '/', label: 'Back to the list' }

export const Shapes = () => (
  <>
    <Section label="List with detail: below 720 px the detail covers the list">
      <Cases />
    </Section>
    <Section label="Room, with a drawer">
      <OneRoom />
    </Section>
    <Section label="Editor">
      <div className={styles.stage}>
        <Editor
          bar={
            <TopBar
              back={back}
              title="Berths that fit"
              right={
                <>
                  <SaveState state="unsaved" />
                  <Button variant="primary">Save changes</Button>
                </>
              }
            />
          }
          notices={
            <Notice
              tone="amb"
              actions={
                <>
                  <Button size="small">Compare</Button>
                  <Button size="small">Take latest</Button>
                </>
              }
            >
              A newer revision arrived. Your unsaved draft is still here.
            </Notice>
          }
          side={
            <SelectField
              label="Status"
              value="next"
              onChange={() => {}}
              options={[{ value: 'next', label: 'Next' }]}
            />
          }
        >
          <TextField label="Title" defaultValue="Berths that fit" />
          <TextArea label="Desired outcome" defaultValue="A skipper finds a berth in one minute." />
        </Editor>
      </div>
    </Section>
    <Section label="Settings">
      <SettingList>
        <Setting label="Stay awake while agents work" note="Only while a run is under way.">
          <Switch checked onChange={() => {}} ariaLabel="Stay awake" />
        </Setting>
        <Setting label="Company tools" note="Connected · 14 operations" failure="The last check failed.">
          <Button>Check again</Button>
        </Setting>
      </SettingList>
    </Section>
  </>
)

function Cases() {
  const [open, setOpen] = useState<string | null>(CASES[1]!)
  return (
    <div className={styles.stage}>
      <ListDetail
        listLabel="Case queue"
        backLabel="Back to cases"
        nothing="Select a case to read the conversation."
        onClose={() => setOpen(null)}
        list={
          <div data-scrolls="">
            <List label="Cases" lines="two" columns="40px" follow={open !== null}>
              {CASES.map(title => (
                <ListRow
                  key={title}
                  title={title}
                  detail="Customer: We arrive on the 3rd."
                  cells={['Mar 3']}
                  current={title === open}
                  onOpen={() => setOpen(title)}
                />
              ))}
            </List>
          </div>
        }
        detail={
          open && (
            <>
              <TopBar title={open} right={<Button variant="primary">Approve reply</Button>} />
              <p style={{ padding: 16 }}>The conversation with the customer.</p>
            </>
          )
        }
      />
    </div>
  )
}

function OneRoom() {
  const [details, setDetails] = useState(false)
  return (
    <div className={styles.stage}>
      <Room
        bar={
          <TopBar
            back={back}
            title="Season opening: posts, one ad and a credit for early birds"
            right={
              <>
                <IconButton label="Details" aria-expanded={details} onClick={() => setDetails(!details)}>
                  <PanelRight />
                </IconButton>
                <Menu
                  trigger={
                    <IconButton label="More">
                      <Ellipsis />
                    </IconButton>
                  }
                >
                  <MenuItem onSelect={() => {}}>Rename</MenuItem>
                  <MenuItem danger onSelect={() => {}}>
                    Delete…
                  </MenuItem>
                </Menu>
              </>
            }
          >
            <Chip>Execute</Chip>
          </TopBar>
        }
        foot={
          <div className={styles.composer}>
            <ComposerTextarea
              value=""
              onChange={() => {}}
              placeholder="Message the operator"
              aria-label="Message"
            />
          </div>
        }
        drawer={
          details && (
            <Drawer label="Details" width={300} onClose={() => setDetails(false)}>
              Tasks, Builds and decisions stand here while the conversation stays in reach.
            </Drawer>
          )
        }
      >
        <p>I have drafted the three posts. The ad waits for your approval.</p>
      </Room>
    </div>
  )
}
