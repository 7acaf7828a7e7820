/*
 * Runs the page's start duties, then renders the WeChat sign-in route or, without one, the page.
 */
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { renderWechatAuthRoute } from './address/wechatRoutes.tsx'
import { Page } from './AppRoot.tsx'
import { startPage } from './startPage.ts'

startPage()

createRoot(document.getElementById('root')!).render(<StrictMode>{renderWechatAuthRoute() ?? <Page />}</StrictMode>)
