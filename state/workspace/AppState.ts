import type { WatchlistSlice } from '#state/watchlist/watchlistSlice.ts'
import type { ChartSlice } from './charts/chartSlice.ts'
import type { IndicatorSlice } from './charts/indicatorSlice.ts'
import type { ReplaySlice } from './replay/replaySlice.ts'
import type { SessionSlice } from './sessions/sessionSlice.ts'
import type { GridSlice } from './symbols/gridSlice.ts'
import type { TemplateSlice } from './templates/templateSlice.ts'
import type { ReadinessSlice } from './ui/readinessSlice.ts'
import type { UiSlice } from './ui/uiSlice.ts'

export interface AppState
  extends
    GridSlice,
    SessionSlice,
    ChartSlice,
    IndicatorSlice,
    TemplateSlice,
    ReplaySlice,
    UiSlice,
    ReadinessSlice,
    WatchlistSlice {}

/** What a slice is given to read and change the store. */
export interface SliceAccess {
  get: () => AppState
  /** Changes fields in one update. When none of them differs, nobody is notified. */
  set: (patch: Partial<AppState>) => void
  /** Like `set`, and it also stores each changed field of `stored` under its own name. */
  save: (stored: Partial<AppState>, passing?: Partial<AppState>) => void
}
