// What a typed request asks to be done, as plain records. The reading makes them of the words, and `carryOut.ts` does them.
import type { IndicatorSign } from '#local-services/operations/agent/tools/actions/alertTools.ts'
import type { CHART_GRIDS } from '#packages/core/agent/actions/ChartOp.ts'
import type { DISPLAY_SWITCHES } from '#packages/core/agent/workspaceState.ts'
import type { ChartSettings, ChartType } from '#packages/core/chart/ChartSettings.ts'
import type { AdvancedIndicatorType } from '#packages/core/indicators/IndicatorConfig.ts'

export type RequestedAction =
  | IndicatorAction
  | ChartAction
  | DrawingAction
  | AlertAction
  | WatchlistAction
  | ReplayAction
  | SettingsAction
  | UndoAction

export type ActionKind = RequestedAction['kind']
export type ActionOf<Kind extends ActionKind> = KindOf<RequestedAction, Kind>
/** Some kinds share their fields, and thereby a member of the union. */
type KindOf<Action, Kind> = Action extends { kind: infer Kinds }
  ? Kind extends Kinds
    ? Action & { kind: Kind }
    : never
  : never

interface Asked {
  /** The words that ask for it, as the user has typed them. Cards show them. */
  quote: string
  /** The charts that it names. Without them, it is about the one that the user looks at. */
  charts?: readonly ChartMeant[] | undefined
}

/**
 * A chart by its place, which may be one that an action before has made, by its number from 1, or by what it shows. "Other"
 * are those that neither the user looks at nor the actions before have named.
 */
export type ChartMeant =
  | 'left'
  | 'middle'
  | 'right'
  | 'top'
  | 'bottom'
  | 'topLeft'
  | 'topRight'
  | 'bottomLeft'
  | 'bottomRight'
  | 'last'
  | 'this'
  | 'other'
  | 'all'
  | { number: number }
  | { showing: string } // an instrument's id, or a timeframe
  | { chartId: string }

/** How a line is to look. The page's own colors are `#rrggbb`. */
export interface Look {
  color?: string | undefined
  /** In CSS px. */
  lineWidth?: number | undefined
  lineStyle?: 'solid' | 'dashed' | 'dotted' | undefined
}

/**
 * How many of several things are meant. Where the words leave that open, as in 删掉提醒, it is undefined, and the user is asked
 * if there are several.
 */
export type HowMany = 'one' | 'all' | undefined

/** `indicatorId` is as the workspace lists it, such as "MACD" or the id of a script. */
export type IndicatorAction = Asked &
  (
    | {
        /** Also shows a hidden one. "Add a 30-day average" leaves the averages that are there. */
        kind: 'addIndicator'
        indicatorId: string
        /** Its periods or other parameters, in the order in which people give them: 12, 26, 9. */
        numbers?: readonly number[] | undefined
        /** Such an average is known only on the weekly chart. */
        areWeeks?: boolean | undefined
        look?: Look | undefined
        pane?: 'main' | 'sub' | undefined
      }
    | {
        kind: 'setIndicator'
        indicatorId: string
        /** Those that there are to be: "set the averages to 5 and 10". */
        numbers?: readonly number[] | undefined
        /** The lines that are meant, by their periods: the 20 of "the 20-day average to 30" and of "MA20 red". */
        old?: readonly number[] | undefined
        look?: Look | undefined
        /** "A standard deviation of 2.5": by the names of the indicator's own settings. */
        params?: Readonly<Record<string, number>> | undefined
      }
    | {
        /** With `numbers`, only the lines of these periods. */
        kind: 'removeIndicator' | 'hideIndicator'
        indicatorId: string
        numbers?: readonly number[] | undefined
        /** Of how many lines the words speak, without saying which: "an average". */
        count?: number | undefined
      }
    /** All that aren't to stay, or those of one part of the chart. */
    | { kind: 'removeIndicators' | 'hideIndicators' | 'showIndicators'; pane?: 'main' | 'sub' | undefined }
    /** A script that is no indicator of the list. */
    | { kind: 'runScript'; scriptId: string }
  )

export type ChartAction = Asked &
  (
    | { kind: 'show'; instrumentId: string }
    /** As the chart's menu calls them: "5m", "1w", "custom_90m". "longer" and "shorter" are the next ones. */
    | { kind: 'timeframe'; timeframe: string }
    /** `settings`, such as the size of the bricks, hold for all charts. */
    | { kind: 'type'; chartType: ChartType; settings?: Partial<ChartSettings> | undefined }
    | { kind: 'scale'; scale: 'linear' | 'log' | 'percent' }
    | { kind: 'volume'; isShown: boolean }
    | { kind: 'display'; name: (typeof DISPLAY_SWITCHES)[number] | 'showDragonMarks'; isShown: boolean }
    | { kind: 'view'; view: ViewMeant }
    | { kind: 'grid'; grid: (typeof CHART_GRIDS)[number] }
    /** One more than there are. */
    | { kind: 'addChart' }
    /** Those of `charts`. */
    | { kind: 'closeCharts' | 'keepCharts' }
    | { kind: 'analysis'; analysis: AdvancedIndicatorType; isShown: boolean }
    | { kind: 'panel'; panel: string }
  )

export type ViewMeant =
  | 'in'
  | 'out'
  | 'newest'
  /** The words for them, such as "last Friday" or 最近三个月. */
  | { days: string }
  | { lastBars: number }

/** A price that is given, or that has to be looked up. */
export type PriceMeant =
  | number
  /** "Yesterday's high", by the words for the days. Without days: of the bars in view. */
  | { of: 'open' | 'high' | 'low' | 'close'; days?: string | undefined }
  | { level: 'support' | 'resistance' }
  | { percent: number } // from the latest price, with its sign
  | 'latest'

/** Where a line or an alert is to go: to a price, or so far up or down, with its sign. */
export type Move = number | { by: number } | { percent: number }

export type DrawingType = 'horizontalLine' | 'trendLine' | 'rectangle' | 'fibonacci'

export interface DrawingsMeant {
  /** A type as the workspace names it, such as "trendLine". Without it: of any. */
  type?: string | undefined
  /** Where a horizontal line is. */
  price?: number | undefined
  /** "My lines", "the lines you drew". Without it, those of either are meant. */
  whose?: 'user' | 'agent' | undefined
  howMany?: HowMany
}

export type DrawingAction = Asked &
  (
    | {
        kind: 'draw'
        type: DrawingType
        /**
         * One for each horizontal line, and two for a rectangle. Trend lines and Fibonacci levels may begin and end at the
         * extremes of some days, and else find their own.
         */
        prices?: readonly PriceMeant[] | undefined
        look?: Look | undefined
        label?: string | undefined
      }
    /** The levels that the chart's report finds, or those of one side. */
    | { kind: 'drawLevels'; side?: 'support' | 'resistance' | undefined }
    | ({ kind: 'moveDrawing'; to: Move } & DrawingsMeant)
    | ({ kind: 'setDrawings'; look: Look } & DrawingsMeant)
    | ({ kind: 'removeDrawings' | 'hideDrawings' | 'showDrawings' } & DrawingsMeant)
  )

/** What an alert waits for. */
export type AlertCondition =
  /** Without a direction, it is the way from the latest price. */
  { price: PriceMeant; direction?: 'above' | 'below' | undefined } | { indicator: IndicatorSign }

/** Which of the user's alerts are meant. */
export interface AlertsMeant {
  /** Those that the user has chosen behind "@". */
  alertIds?: readonly string[] | undefined
  /** Without them: of any instrument. */
  instrumentIds?: readonly string[] | undefined
  prices?: readonly number[] | undefined
  /** "The RSI alert" */
  indicatorId?: string | undefined
  howMany?: HowMany
}

export type AlertAction = Asked &
  (
    | {
        kind: 'alert'
        /** Without them: the chart's. */
        instrumentIds?: readonly string[] | undefined
        condition: AlertCondition
        isRepeated?: boolean | undefined
      }
    | ({ kind: 'moveAlert'; to: Move } & AlertsMeant)
    | ({ kind: 'removeAlerts' | 'pauseAlerts' | 'resumeAlerts' } & AlertsMeant)
  )

/**
 * `group` is the name that the user has given it, as typed, or empty for the only one that there is. Without instruments, the
 * chart's is meant.
 */
export type WatchlistAction = Asked &
  (
    | {
        kind: 'watch' | 'unwatch'
        instrumentIds?: readonly string[] | undefined
        /** Into this group, or out of it. */
        group?: string | undefined
      }
    | { kind: 'reorder'; position: 'first' | 'last'; instrumentIds?: readonly string[] | undefined }
    /** It may be filled at once: "create a group called Coins and put BTC in it". */
    | { kind: 'createGroup'; group: string; instrumentIds?: readonly string[] | undefined }
    | { kind: 'renameGroup'; group: string; name: string }
    /** "Clear" leaves an empty group. */
    | { kind: 'deleteGroup' | 'clearGroup'; group: string }
    | { kind: 'deleteGroups' }
    /** Only one after the other can leave the list. */
    | { kind: 'clearWatchlist' }
  )

export type ReplayAction = Asked &
  /** `days` are the words for where it begins. */
  (
    | { kind: 'startReplay'; days?: string | undefined }
    | { kind: 'playReplay' | 'pauseReplay' | 'exitReplay' }
    | { kind: 'stepReplay'; steps: number }
    | { kind: 'replaySpeed'; speed: number | 'faster' | 'slower' }
  )

export type SettingsAction = Asked &
  (
    | { kind: 'theme'; brightness: 'dark' | 'light' }
    /** What isn't named stays, but for red and green, which change places. */
    | { kind: 'priceColors'; colors: 'red_up' | 'green_up' | 'swapped' | { up?: string; down?: string } }
    /** How new charts are drawn. */
    | { kind: 'newCharts'; chartType: ChartType }
  )

export type UndoAction = Asked &
  (
    | {
        /**
         * Takes back what was changed last, or with "all" whatever the conversation has changed. `of` narrows it to what the
         * last answer has changed, or to the last change of a look or of the theme.
         */
        kind: 'undo'
        howMany?: HowMany
        of?: 'lastAnswer' | 'look' | 'theme'
      }
    | { kind: 'redo' }
  )

/** What is to stay as it is, from the whole sentence. No action touches it, and "all" means the others. */
export interface Kept {
  indicators: readonly { indicatorId: string; numbers?: readonly number[] | undefined }[]
  drawings: readonly DrawingsMeant[]
  alerts: readonly AlertsMeant[]
  charts: readonly ChartMeant[]
}

export const NOTHING_KEPT: Kept = { indicators: [], drawings: [], alerts: [], charts: [] }

/** What has become of a typed sentence. */
export type RequestReading = {
  /** In the order in which they are to be done. */
  actions: readonly RequestedAction[]
  kept: Kept
  /** What the sentence asks to be told beside its requests, or in place of them. */
  questions: readonly string[]
  /** The quotes of actions whose words may as well ask for a figure: "Show me the weekly RSI". */
  mayAsk: readonly string[]
  /** Whether it says that something is to be done, and doesn't only name things: "RSI on March 3". */
  hasVerb: boolean
  /** It only makes sense behind the last answer: "no, the MACD", "make it red". */
  isFollowUp: boolean
} & (
  | { isUnderstood: true }
  /**
   * Nothing may be done. The actions are those that were understood, and that may be offered, unless they are to wait for
   * something to happen, or the words only ask about them, doubt or tell.
   */
  | {
      isUnderstood: false
      unclear: readonly string[]
      isWaiting?: boolean | undefined
      isAsking?: boolean | undefined
    }
)
