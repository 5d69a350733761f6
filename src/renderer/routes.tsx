// The only file that knows every screen; each loads when it is first shown.
import { type ComponentType, type LazyExoticComponent, lazy, useState } from 'react'
import { Navigate, Route, Routes, useLocation } from 'react-router'
import { LoadingIndicator } from './components/LoadingIndicator.tsx'
import { useNewDay } from './data/new-day.ts'
import { RequireWorkspace } from './gates/RequireWorkspace.tsx'
import { useArrived } from './lib/arrived.ts'
import { loadPart } from './lib/load-part.ts'
import { Shell } from './shell/Shell.tsx'

/** The place at which the application was opened. */
let start: string | null = null

function screen<Name extends string>(name: Name, load: () => Promise<Record<Name, ComponentType>>) {
  let Loaded: ComponentType | null = null
  async function arrive() {
    Loaded = (await loadPart(load))[name]
    return Loaded
  }

  let Screen = fresh()
  function fresh(): LazyExoticComponent<ComponentType> {
    return lazy<ComponentType>(() =>
      arrive().then(
        component => ({ default: component }),
        cause => {
          // React keeps the failure for ever. Once the pane shows it, "Try again" may load anew.
          setTimeout(() => {
            Screen = fresh()
          }, 100)
          throw new Error('It could not be loaded. Check your connection and try again.', { cause })
        },
      ),
    )
  }
  /** The screen before it stays meanwhile. */
  const Later = () => <Screen />

  const arriveFirst = () => arrive().catch(() => Later)
  function First() {
    const Arrived = useArrived(arriveFirst)
    return Arrived ? <Arrived /> : <LoadingIndicator />
  }

  return () => {
    const { key } = useLocation()
    start ??= key
    const [Shown] = useState(() => Loaded ?? (key === start ? First : Later))
    return <Shown />
  }
}

const CreateWorkspace = screen('CreateWorkspace', () => import('./gates/CreateWorkspace.tsx'))
const ConnectSources = screen('ConnectSources', () => import('./screens/setup/ConnectSources.tsx'))
const WorkspaceSetup = screen('WorkspaceSetup', () => import('./screens/setup/WorkspaceSetup.tsx'))

const Cic = screen('Cic', () => import('./screens/cic/Cic.tsx'))
const Decisions = screen('Decisions', () => import('./screens/decisions/Decisions.tsx'))
const Brief = screen('Brief', () => import('./screens/brief/Brief.tsx'))
const Notifications = screen('Notifications', () => import('./shell/notifications/Notifications.tsx'))

const Missions = screen('Missions', () => import('./screens/initiatives/board/Missions.tsx'))
const NewInitiative = screen('NewInitiative', () => import('./screens/initiatives/board/NewInitiative.tsx'))
const InitiativePlanReview = screen(
  'InitiativePlanReview',
  () => import('./screens/initiatives/plan/InitiativePlanReview.tsx'),
)
const MissionRoom = screen('MissionRoom', () => import('./screens/initiatives/room/MissionRoom.tsx'))
const ArtifactView = screen('ArtifactView', () => import('./screens/initiatives/artifacts/ArtifactView.tsx'))
const Discussions = screen('Discussions', () => import('./screens/initiatives/discussions/Discussions.tsx'))

const Company = screen('Company', () => import('./screens/library/Company.tsx'))
const Assets = screen('Assets', () => import('./screens/creative/Assets.tsx'))
const VideoStudio = screen('VideoStudio', () => import('./screens/video/VideoStudio.tsx'))
const CreativeProduction = screen(
  'CreativeProduction',
  () => import('./screens/settings/CreativeProduction.tsx'),
)
const Build = screen('Build', () => import('./screens/build/Build.tsx'))
const Design = screen('Design', () => import('./screens/design/Design.tsx'))
const Product = screen('Product', () => import('./screens/product/Product.tsx'))
const Sales = screen('Sales', () => import('./screens/sales/Sales.tsx'))

const Growth = screen('Growth', () => import('./screens/growth/Growth.tsx'))
const ProgramRoom = screen('ProgramRoom', () => import('./screens/growth/programs/ProgramRoom.tsx'))
const PostComposer = screen('PostComposer', () => import('./screens/growth/PostComposer.tsx'))
const PostRoom = screen('PostRoom', () => import('./screens/growth/PostRoom.tsx'))
const InboxThreadRoom = screen('InboxThreadRoom', () => import('./screens/growth/inbox/InboxThreadRoom.tsx'))
const AdComposer = screen('AdComposer', () => import('./screens/growth/ads/AdComposer.tsx'))

const Insights = screen('Insights', () => import('./screens/observation/Insights.tsx'))
const Observe = screen('Observe', () => import('./screens/observation/Observe.tsx'))
const ObservationEditor = screen(
  'ObservationEditor',
  () => import('./screens/observation/ObservationEditor.tsx'),
)
const ObservationRoom = screen('ObservationRoom', () => import('./screens/observation/ObservationRoom.tsx'))

const Automations = screen('Automations', () => import('./screens/automations/Automations.tsx'))
const AutomationEditor = screen(
  'AutomationEditor',
  () => import('./screens/automations/AutomationEditor.tsx'),
)
const AutomationRoom = screen('AutomationRoom', () => import('./screens/automations/AutomationRoom.tsx'))

const Operations = screen('Operations', () => import('./screens/cases/Operations.tsx'))
const CxNotes = screen('CxNotes', () => import('./screens/cases/CxNotes.tsx'))
const CaseRedirect = screen('CaseRedirect', () => import('./screens/cases/CaseRedirect.tsx'))

const Settings = screen('Settings', () => import('./screens/settings/Settings.tsx'))
const SettingsGeneral = screen('SettingsGeneral', () => import('./screens/settings/SettingsGeneral.tsx'))
const SettingsCodebases = screen(
  'SettingsCodebases',
  () => import('./screens/settings/SettingsCodebases.tsx'),
)
const SettingsIntegrations = screen(
  'SettingsIntegrations',
  () => import('./screens/settings/SettingsIntegrations.tsx'),
)
const SettingsAgentPosture = screen(
  'SettingsAgentPosture',
  () => import('./screens/settings/SettingsAgentPosture.tsx'),
)
const AdSpend = screen('AdSpend', () => import('./screens/settings/AdSpend.tsx'))

const redirect = (to: string) => <Navigate to={to} replace />
const COMPANY_TOOLS = '/settings/integrations?open=company-mcp'

export function AppRoutes() {
  useNewDay()
  return (
    <Routes>
      <Route path="workspaces/new" element={<CreateWorkspace />} />
      <Route element={<RequireWorkspace />}>
        <Route element={<Shell />}>
          <Route index element={<Cic />} />
          <Route path="decisions" element={<Decisions />} />
          <Route path="brief" element={<Brief />} />
          <Route path="brief/:briefId" element={<Brief />} />
          <Route path="initiatives" element={<Missions />} />
          <Route path="initiatives/new" element={<NewInitiative />} />
          <Route path="initiatives/:missionId/plan/:actionId" element={<InitiativePlanReview />} />
          <Route path="initiatives/:missionId" element={<MissionRoom />} />
          <Route path="missions/*" element={<LegacyInitiativeRedirect />} />
          <Route path="artifacts/:artifactId" element={<ArtifactView />} />
          <Route path="assets" element={<Assets />} />
          <Route path="assets/new" element={<Assets />} />
          <Route path="company" element={<Company />} />
          <Route path="company/discussions" element={<Discussions />} />
          <Route path="connect" element={<ConnectSources />} />
          <Route path="setup" element={<WorkspaceSetup />} />
          <Route path="settings" element={<Settings />}>
            <Route index element={redirect('/settings/general')} />
            <Route path="general" element={<SettingsGeneral />} />
            <Route path="codebases" element={<SettingsCodebases />} />
            <Route path="integrations" element={<SettingsIntegrations />} />
            <Route path="agents" element={<SettingsAgentPosture />} />
            <Route path="creative" element={<CreativeProduction />} />
            <Route path="ad-spend" element={<AdSpend />} />
          </Route>
          <Route path="build" element={<Build />} />
          <Route path="build/:sessionId" element={<Build />} />
          <Route path="design" element={<Design />} />
          <Route path="video" element={<VideoStudio />} />
          <Route path="video/runs/:runId" element={<VideoStudio />} />
          <Route path="video/:projectId" element={<VideoStudio />} />
          <Route path="growth" element={<Growth />} />
          <Route path="growth/programs/:programId" element={<ProgramRoom />} />
          <Route path="growth/posts/new" element={<PostComposer />} />
          <Route path="growth/posts/:postId" element={<PostRoom />} />
          <Route path="growth/inbox/:threadId" element={<InboxThreadRoom />} />
          <Route path="growth/ads/new" element={<AdComposer />} />
          <Route path="sales" element={<Sales />} />
          <Route path="sales/:recordId" element={<Sales />} />
          <Route path="product/*" element={<Product />} />
          <Route path="insights" element={<Insights />} />
          <Route path="insights/connect" element={redirect(COMPANY_TOOLS)} />
          <Route path="observe" element={<Observe />} />
          <Route path="observe/new" element={<ObservationEditor />} />
          <Route path="observe/:id/edit" element={<ObservationEditor />} />
          <Route path="observe/:id" element={<ObservationRoom />} />
          <Route path="automations" element={<Automations />} />
          <Route path="automations/new" element={<AutomationEditor />} />
          <Route path="automations/:automationId" element={<AutomationEditor />} />
          <Route path="automations/runs/:runId" element={<AutomationRoom />} />
          <Route path="notifications" element={<Notifications />} />
          <Route path="operations" element={<Operations />} />
          <Route path="operations/notes" element={<CxNotes />} />
          <Route path="operations/triage/*" element={redirect('/operations')} />
          <Route path="operations/cases/:caseId" element={<CaseRedirect />} />
          <Route path="operations/connect" element={redirect(COMPANY_TOOLS)} />
          <Route path="*" element={redirect('/')} />
        </Route>
      </Route>
    </Routes>
  )
}

/** Addresses from before initiatives had their name. */
export function LegacyInitiativeRedirect() {
  const { pathname, search } = useLocation()
  return redirect(pathname.replace(/^\/missions/, '/initiatives') + search)
}
