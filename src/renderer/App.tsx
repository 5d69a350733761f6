/*
 * Mounts the routes in a hash router; MenuNavigation stands outside Suspense, so it keeps
 * listening while a route loads.
 */
import { Suspense } from 'react'
import { HashRouter } from 'react-router'
import { TooltipLayer } from './components/TooltipLayer.tsx'
import { MenuNavigation } from './MenuNavigation.tsx'
import { AppRoutes } from './routes.tsx'

export function App() {
  return (
    <HashRouter>
      <MenuNavigation />
      <TooltipLayer />
      <Suspense fallback={null}>
        <AppRoutes />
      </Suspense>
    </HashRouter>
  )
}
