import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { loadUiFont } from '#app/kit/theme/loadUiFont.ts'
import { installDomMutationGuard } from '#app/platform/installDomMutationGuard.ts'
import { KitPage } from './KitPage.tsx'
import { followSettings } from './settings.ts'

installDomMutationGuard()
await Promise.all([followSettings(), loadUiFont()])

createRoot(document.getElementById('root')!).render(
  <StrictMode>
    <KitPage />
  </StrictMode>,
)
