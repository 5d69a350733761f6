import { ChevronDown, Plus } from 'lucide-react'
import { DropdownMenu } from 'radix-ui'
import { useNavigate } from 'react-router'
import { classes } from '../components/classes.ts'
import { FloatingPlace } from '../components/FloatingPlace.tsx'
import floating from '../components/floating.module.css'
import { WorkspaceLogo } from '../components/WorkspaceLogo.tsx'
import { useOpenHere } from '../lib/go-to.ts'
import { useWorkspaceSwitcher } from '../lib/workspace.tsx'
import styles from './WorkspaceSwitch.module.css'

const LOGO = 22

export function WorkspaceSwitch() {
  const { active, all, switchTo } = useWorkspaceSwitcher()
  const [open, setOpen] = useOpenHere()
  const navigate = useNavigate()
  if (!active) return <span className={styles.none}>—</span>
  return (
    <DropdownMenu.Root open={open} onOpenChange={setOpen} modal={false}>
      <DropdownMenu.Trigger className={styles.switch} title="Switch workspace (⌘1–9) or create one">
        <WorkspaceLogo name={active.workspaceName} src={active.workspaceLogoUrl} size={LOGO} />
        <span className={styles.name}>{active.workspaceName}</span>
        <ChevronDown size={14} aria-hidden="true" />
      </DropdownMenu.Trigger>
      <DropdownMenu.Portal>
        <FloatingPlace>
          <DropdownMenu.Content
            align="start"
            sideOffset={6}
            collisionPadding={8}
            className={classes(floating.menu, styles.menu)}
            onKeyDown={event => event.key === 'Tab' && setOpen(false)}
          >
            {all.map(({ workspaceSlug, workspaceName, workspaceLogoUrl }, index) => (
              <DropdownMenu.Item
                key={workspaceSlug}
                className={classes(floating.item, styles.row)}
                title={workspaceName}
                aria-current={workspaceSlug === active.workspaceSlug || undefined}
                onSelect={() => switchTo(workspaceSlug)}
              >
                <WorkspaceLogo name={workspaceName} src={workspaceLogoUrl} size={LOGO} />
                <span className={styles.name}>{workspaceName}</span>
                {index < 9 && <kbd className={floating.key}>⌘{index + 1}</kbd>}
              </DropdownMenu.Item>
            ))}
            <DropdownMenu.Separator className={floating.rule} />
            <DropdownMenu.Item
              className={classes(floating.item, styles.row)}
              onSelect={() => navigate('/workspaces/new')}
            >
              <span className={styles.plus}>
                <Plus size={13} aria-hidden="true" />
              </span>
              New workspace
            </DropdownMenu.Item>
          </DropdownMenu.Content>
        </FloatingPlace>
      </DropdownMenu.Portal>
    </DropdownMenu.Root>
  )
}
