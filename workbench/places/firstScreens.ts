// What most users have beside their charts when the page opens. The frame's tables show these screens, and `MainLayout`
// asks for them together with the frame, which would do so only once it is there itself.
import { lazyScreen } from './lazyScreen.tsx'

export const DRAWING_TOOLBAR = lazyScreen(
  () => import('#features/drawings/toolbar/DrawingToolbar.tsx'),
  'DrawingToolbar',
  'shellUi.mainLayout.drawingToolbarAria',
  'view',
)

export const WATCHLIST_PANE = lazyScreen(
  () => import('#features/watchlist/WatchlistPanel.tsx'),
  'WatchlistPane',
  'rightPanel.watchlist.title',
  'view',
)
