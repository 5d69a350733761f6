import { counted } from '../lib/counted.ts'

export interface PaletteEntry {
  label: string
  hint: string
  route: string
}

export const NEW_INITIATIVE = '/initiatives/new'

export function paletteEntries(
  missions: { id: string; title: string; stage: string }[],
  pending: number,
): PaletteEntry[] {
  const screens: [label: string, hint: string, route: string][] = [
    ['CIC', pending === 0 ? 'Nothing awaiting approval' : `${pending} awaiting approval`, '/'],
    [
      'Initiatives',
      missions.length === 0 ? 'No Initiatives yet' : counted(missions.length, 'Initiative'),
      '/initiatives',
    ],
    ['New Initiative', 'Start cross-functional work', NEW_INITIATIVE],
    ['Metrics', 'Business metrics and saved readings', '/insights'],
    ['Observe', 'Questions, measures and findings', '/observe'],
    ['Brief', 'What happened since you last looked', '/brief'],
    ['Automations', 'Scheduled and reactive agents', '/automations'],
    ['Product', 'Backlog, roadmap and tasks', '/product'],
    ['Build', 'Coding sessions', '/build'],
    ['Design', 'Design Studio screens and boards', '/design'],
    ['Video', 'Storyboards, takes and exports', '/video'],
    ['Assets', 'Generated images and video', '/assets'],
    ['Growth', 'Ad accounts and growth Initiatives', '/growth'],
    ['Sales', 'Prospecting, conversations and deals', '/sales'],
    ['Operations', 'Customer support cases', '/operations'],
    ['Library', 'Books, working docs and agents', '/company'],
    ['Notifications', 'Finished runs, approvals and failures', '/notifications'],
    ['Settings', 'This workspace and this device', '/settings/general'],
    ['Working folders', 'Settings', '/settings/codebases'],
    ['Integrations', 'Settings', '/settings/integrations'],
  ]
  return [
    ...screens.map(([label, hint, route]) => ({ label, hint, route })),
    ...missions.map(({ id, title, stage }) => ({
      label: title,
      hint: `Initiative · ${stage}`,
      route: `/initiatives/${id}`,
    })),
  ]
}

export function matchEntries(entries: PaletteEntry[], query: string): PaletteEntry[] {
  const wanted = query.trim().toLowerCase()
  return wanted ? entries.filter(({ label, hint }) => (label + hint).toLowerCase().includes(wanted)) : entries
}
