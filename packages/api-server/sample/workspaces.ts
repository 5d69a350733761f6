import { calls } from './sample-agent.ts'
import { DAY, type Scene, says } from './scene.ts'

/** Three companies: a busy one, a quiet one, and one whose setup has only begun. */
export async function sampleWorkspaces(scene: Scene): Promise<string> {
  const { founder, agent, clock } = scene
  const timezone = 'Europe/Copenhagen'

  clock.minutesAgo(40 * DAY)
  const busy = await founder.createWorkspace({ name: 'Tidewater', logo: await logo(), timezone })
  const { sessionId } = await founder.startWorkspaceSetup({ workspaceSlug: busy.slug })
  await agent.reports(
    sessionId,
    says('Happy to. In one sentence: what does Tidewater do, and who pays for it?'),
  )
  await agent.ends(sessionId)
  await founder.steerMission({
    sessionId,
    content:
      'Booking software for small marinas. Harbour masters pay 49 € a month; boaters book a berth from their phone.',
  })
  await agent.reports(
    sessionId,
    calls('save_document', {
      title: 'Company profile',
      type: 'company_profile',
      linkKind: 'discussion_note',
      content: PROFILE,
    }),
    says(
      'That is enough to start with. I wrote it down as the **company profile**; correct it whenever it is wrong.',
    ),
    calls('complete_setup', {}),
  )
  await agent.ends(sessionId)

  clock.minutesAgo(21 * DAY)
  const quiet = await founder.createWorkspace({ name: 'Holt & Daughters Boatyard', timezone })
  const setup = await founder.startWorkspaceSetup({ workspaceSlug: quiet.slug })
  await agent.reports(
    setup.sessionId,
    calls('save_document', {
      title: 'Company profile',
      type: 'company_profile',
      content: 'A family boatyard: repairs and winter storage. Told by the founder.',
    }),
    says('Noted. We can fill in the rest when you have work for me here.'),
    calls('complete_setup', {}),
  )
  await agent.ends(setup.sessionId)

  clock.minutesAgo(2 * DAY)
  const begun = await founder.createWorkspace({ name: 'Saltmarsh Podcast', timezone })
  const intake = await founder.startWorkspaceSetup({ workspaceSlug: begun.slug })
  await agent.reports(
    intake.sessionId,
    says('Who is the podcast for, and what should they do after listening?'),
  )
  await agent.ends(intake.sessionId)
  return busy.slug
}

const PROFILE = `# Tidewater

Booking software for marinas with 20 to 200 berths, mostly around the Baltic.

- **Customers**: 61 marinas, 49 € a month each; the season runs from April to October.
- **What they love**: the harbour map. **What they hate**: paper lists on stormy evenings.
- **Team**: Maren (founder), Jonas (part-time support).

## What matters this year
1. Fewer double bookings.
2. Boaters who pay before they arrive.
3. A quiet winter: renewals without a phone call.
`

const LOGO = `<svg xmlns="http://www.w3.org/2000/svg" width="128" height="128">
  <rect width="128" height="128" rx="28" fill="#16606c"/>
  <path d="M20 78c15-14 29-14 44 0s29 14 44 0M20 56c15-14 29-14 44 0s29 14 44 0" fill="none" stroke="#fff"
    stroke-width="10" stroke-linecap="round"/></svg>`

async function logo(): Promise<string> {
  const { default: sharp } = await import('sharp')
  const png = await sharp(Buffer.from(LOGO)).png().toBuffer()
  return `data:image/png;base64,${png.toString('base64')}`
}
