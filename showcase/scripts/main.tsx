import { createRoot } from 'react-dom/client'
import { startLocaleCatalogLoad } from '#app/i18n/i18n.ts'
import { startSession } from '#services/auth/startSession.ts'
import { ScriptsPage } from './ScriptsPage.tsx'

// Timeframes below a day need the session of whoever is signed in at this origin.
startSession()
await startLocaleCatalogLoad()

createRoot(document.getElementById('root')!).render(<ScriptsPage />)
