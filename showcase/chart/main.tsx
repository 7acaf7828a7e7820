/*
 * Mounts the page once the fonts for its canvas have loaded.
 */
import { createRoot } from 'react-dom/client'
import { ChartPage } from './ChartPage.tsx'
import { loadChartFont } from './loadChartFont.ts'

await loadChartFont()
createRoot(document.getElementById('root')!).render(<ChartPage />)
