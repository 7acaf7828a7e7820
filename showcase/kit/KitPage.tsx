/*
 * Puts the settings bar above one long page of sections, with one toast host and one confirmation
 * host beside them. The sections take no props and keep their own state, so they can be moved or
 * removed one at a time. Toasts and confirmations are raised by plain function calls inside the
 * sections, not by elements there.
 */
import { ConfirmDialog } from '#app/kit/dialog/confirm/ConfirmDialogHost.tsx'
import { ToastHost } from '#app/kit/toast/ToastHost.tsx'
import { Dialogs } from './layers/Dialogs.tsx'
import { LateScreens } from './layers/LateScreens.tsx'
import { Menus } from './layers/Menus.tsx'
import { Sheets } from './layers/Sheets.tsx'
import { Toasts } from './layers/Toasts.tsx'
import { Badges } from './sections/Badges.tsx'
import { Buttons } from './sections/Buttons.tsx'
import { Charts } from './sections/Charts.tsx'
import { Choices } from './sections/Choices.tsx'
import { Fields } from './sections/Fields.tsx'
import { Panel } from './sections/Panel.tsx'
import { Sizes, Type } from './sections/scaleSections.tsx'
import { States, Waiting } from './sections/statusSections.tsx'
import { TabSets } from './sections/TabSets.tsx'
import { SettingsBar } from './SettingsBar.tsx'
import './KitPage.css'

/**
 * The two hosts stand outside the main element and appear once, for the whole page.
 */
export function KitPage() {
  return (
    <>
      <SettingsBar />
      <main className="kit-page">
        <Buttons />
        <Fields />
        <Choices />
        <Sizes />
        <TabSets />
        <Badges />
        <Type />
        <Panel />
        <Waiting />
        <States />
        <Dialogs />
        <Menus />
        <Toasts />
        <Sheets />
        <LateScreens />
        <Charts />
      </main>
      <ToastHost />
      <ConfirmDialog />
    </>
  )
}
