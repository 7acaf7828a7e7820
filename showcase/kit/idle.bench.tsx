// Counts React's commits through the hook that it offers to its developer tools, which works in a production build.
import { reportFigure } from '#tools/testing/compareSpeed.ts'

const SETTLE_MS = 500
const WATCH_MS = 2000

let commits = 0
Object.assign(globalThis, {
  __REACT_DEVTOOLS_GLOBAL_HOOK__: { supportsFiber: true, inject: () => 1, onCommitFiberRoot: () => commits++ },
})
const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

// React looks for the hook when it loads.
const { openLayers } = await import('./layers/openLayers.testing.tsx')
openLayers()
await wait(SETTLE_MS)
const missing = ['.ks-toast__progress-bar', '.ks-menu', '.ks-tooltip'].filter((layer) => !document.querySelector(layer))
if (commits === 0 || missing.length > 0)
  throw new Error(`Nothing to measure: ${commits} commits, missing ${missing.join()}`)

commits = 0
await wait(WATCH_MS)
reportFigure({
  name: 'four toasts counting down, an open menu and a tooltip, for 2 s',
  value: commits,
  goal: 0,
  unit: 'renders',
})
