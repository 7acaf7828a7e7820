import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { localeStore, startLocaleCatalogLoad } from '#app/i18n/i18n.ts'
import { followTheme } from '#app/kit/theme/followTheme.ts'
import { loadUiFont } from '#app/kit/theme/loadUiFont.ts'
import { installDomMutationGuard } from '#app/platform/installDomMutationGuard.ts'
import { env } from '#services/config/env.ts'
import { Welcome } from './Welcome.tsx'

installDomMutationGuard()
followTheme()
void loadUiFont()
document.title = env.APP_NAME
window.addEventListener('languagechange', () => void localeStore.getState().refreshSystemLocale())
void startLocaleCatalogLoad()

createRoot(document.getElementById('root')!).render(
  <StrictMode>
    <Welcome />
  </StrictMode>,
)
