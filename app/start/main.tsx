import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { localeStore, startLocaleCatalogLoad } from '#app/i18n/i18n.ts'
import { env } from '#services/config/env.ts'
import { Welcome } from './Welcome.tsx'

document.title = env.APP_NAME
window.addEventListener('languagechange', () => void localeStore.getState().refreshSystemLocale())
void startLocaleCatalogLoad()

createRoot(document.getElementById('root')!).render(
  <StrictMode>
    <Welcome />
  </StrictMode>,
)
