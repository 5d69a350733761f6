// Every piece of the interface kit in every state, in both modes at once. Development only: `npx vite`, then
// open /kit.html. The built application never contains it.
import '../fonts.css'
import '../tokens.css'
import { createRoot } from 'react-dom/client'
import { MemoryRouter } from 'react-router'
import { TooltipLayer } from '../components/TooltipLayer.tsx'
import { KitPage } from './KitPage.tsx'

createRoot(document.getElementById('root')!).render(
  <>
    <MemoryRouter>
      <KitPage />
    </MemoryRouter>
    <TooltipLayer />
  </>,
)
