/*
 * Waits for the locale catalogue and only then mounts the markets page, whose rows format texts
 * and times.
 */
import '@fontsource/ibm-plex-sans/latin-400.css'
import '@fontsource/ibm-plex-sans/latin-600.css'
import { createRoot } from 'react-dom/client'
import { startLocaleCatalogLoad } from '#app/i18n/i18n.ts'
import { MarketsPage } from './MarketsPage.tsx'

await startLocaleCatalogLoad()

createRoot(document.getElementById('root')!).render(<MarketsPage />)
