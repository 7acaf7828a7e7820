/*
 * Measures how long a theme change takes on the fully rendered kit page, compared with setting the
 * same kind of variables by hand. Settings and font are loaded and the page is drawn before the
 * measurement starts.
 */
import { createRoot } from 'react-dom/client'
import { applyTheme } from '#app/kit/theme/applyTheme.ts'
import { loadUiFont } from '#app/kit/theme/loadUiFont.ts'
import { themeModeOf } from '#app/kit/theme/themeIds.ts'
import { themeVariables } from '#app/kit/theme/themeVariables.ts'
import '#app/kit/theme/theme.css'
import { THEME_IDS } from '#packages/core/theme/ThemeConfig.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { KitPage } from './KitPage.tsx'
import { followSettings } from './settings.ts'

const root = document.documentElement
/**
 * The variables are worked out ahead, so the baseline's time holds only the writing and the style
 * calculation.
 */
const themes = THEME_IDS.map((id) => ({ id, mode: themeModeOf(id), variables: Object.entries(themeVariables(id, {})) }))
let turn = 0
/**
 * Subject and baseline share this counter, so each run moves on to the next theme in the list
 * instead of setting the same one again.
 */
const nextTheme = () => themes[++turn % themes.length]!
/** Reading a size makes the browser calculate the styles now. */
const settleStyles = () => root.offsetHeight

await Promise.all([followSettings(), loadUiFont()])
createRoot(document.body.appendChild(document.createElement('div'))).render(<KitPage />)
// React renders later than the call to render, so this checks once per frame until a canvas is in
// the page.
while (!document.querySelector('canvas')) await new Promise(requestAnimationFrame)

await compareSpeed({
  name: 'a theme change on the whole page, against writing its variables',
  goal: 1.5,
  subject() {
    applyTheme(nextTheme().id)
    return settleStyles()
  },
  baseline() {
    const { id, mode, variables } = nextTheme()
    // These two select the variables that the stylesheet holds for the theme.
    Object.assign(root.dataset, { theme: mode, themeId: id })
    for (const [name, value] of variables) root.style.setProperty(name, value)
    return settleStyles()
  },
})
