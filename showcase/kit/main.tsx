import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { loadUiFont } from '#app/kit/theme/loadUiFont.ts'
import { closeTopMobileOverlay } from '#app/platform/back/closeTopMobileOverlay.ts'
import { installDomMutationGuard } from '#app/platform/installDomMutationGuard.ts'
import { KitPage } from './KitPage.tsx'
import { followSettings } from './settings.ts'

installDomMutationGuard()
// The phone shell calls this on its back gesture; here the journeys do.
Object.assign(window, { closeTopMobileOverlay })
await Promise.all([followSettings(), loadUiFont()])

createRoot(document.getElementById('root')!).render(
  <StrictMode>
    <KitPage />
  </StrictMode>,
)
