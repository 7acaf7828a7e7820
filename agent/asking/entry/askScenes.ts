/*
 * Describes in one table what each scene is called, what it asks about and which questions it
 * offers, and turns a scene and an intent into a question's text and into the route that carries
 * it to the panel. The rows hold text keys, which are translated only when a question or label is
 * built, so the table itself depends on no language. Rows are looked up through `askSceneOf`, and
 * a scene without a row still gets a text and a route, just no button. The text and the route are
 * worked out separately from the same intent, so a special intent has to be handled in both.
 */
import { t } from '#app/i18n/i18n.ts'
import { hasPagePart } from '#app/platform/pageParts.ts'
import type { Mention } from '#packages/core/agent/TurnRequest.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import type { AskAiOptions, AskEntryRoute, AskValues } from './AskAiOptions.ts'

/** A place on another screen from which the user can ask. */
export interface AskScene {
  /** What its button is called. */
  labelKey: string
  /** The text that names what is asked about. It is given the values of the question. */
  subjectKey: string | ((values: AskValues) => string)
  /** The questions that the scene offers, the most useful one first. */
  presets: readonly { intent: string; ask: string }[]
  /** What the intent "one_click" analyses: the chart, or the instrument that the question names. */
  oneClick?: 'chart' | 'target'
  /** Whether the user picks one of the questions first. */
  opensMenu?: boolean
}

/** Whoever lets the user ask from a new place adds its row. A screen whose scene has no row shows no button. */
export const ASK_SCENES: Record<string, AskScene> = {
  'chart.drawing': {
    labelKey: 'askAi.scene.drawing',
    subjectKey: 'askAi.subject.drawing',
    presets: [
      { intent: 'distance', ask: 'askAi.question.distance' },
      { intent: 'levels', ask: 'askAi.question.levels' },
    ],
    opensMenu: true,
  },
  'chart.indicator': {
    labelKey: 'askAi.scene.indicator',
    subjectKey: 'askAi.subject.indicator',
    presets: [{ intent: 'meaning', ask: 'askAi.question.researchMeaning' }],
    opensMenu: true,
  },
  'chart.divergence': {
    labelKey: 'askAi.scene.divergence',
    subjectKey: 'askAi.subject.divergence',
    presets: [{ intent: 'meaning', ask: 'askAi.question.researchMeaning' }],
    opensMenu: true,
  },
  'chart.resonance': {
    labelKey: 'askAi.scene.resonance',
    // An empty `bias` counts as none, as does a missing one. The key is chosen first, and the same
    // values then fill its text.
    subjectKey: ({ bias }) => (bias ? 'askAi.subject.resonance' : 'askAi.subject.resonanceSplit'),
    presets: [{ intent: 'meaning', ask: 'askAi.question.researchMeaning' }],
    opensMenu: true,
  },
  'chart.compare': {
    labelKey: 'askAi.scene.compare',
    subjectKey: 'askAi.subject.compare',
    presets: [{ intent: 'stronger', ask: 'askAi.question.compare' }],
    opensMenu: true,
  },
  'chart.auctionStrip': {
    labelKey: 'askAi.scene.auction',
    subjectKey: 'askAi.subject.auctionStrip',
    presets: [
      { intent: 'today', ask: 'askAi.question.today' },
      { intent: 'levels', ask: 'askAi.question.levels' },
    ],
    opensMenu: true,
  },
  'watchlist.row': {
    labelKey: 'askAi.scene.stock',
    subjectKey: 'chartAgent.entry.question.symbol',
    presets: [
      { intent: 'today', ask: 'askAi.question.today' },
      { intent: 'levels', ask: 'askAi.question.levels' },
      { intent: 'volume', ask: 'askAi.question.volume' },
    ],
    opensMenu: true,
  },
  'alert.triggered': {
    labelKey: 'askAi.scene.alert',
    subjectKey: 'askAi.subject.alert',
    presets: [
      { intent: 'now', ask: 'askAi.question.sinceAlert' },
      { intent: 'levels', ask: 'askAi.question.levels' },
    ],
    opensMenu: true,
  },
  'learning.lesson': {
    labelKey: 'askAi.scene.lesson',
    // A date that is empty, as `formatAskBarDate` returns it for a bar without a time, picks the
    // text for a lesson without a date.
    subjectKey: ({ date }) => (date ? 'askAi.subject.lessonFound' : 'askAi.subject.lesson'),
    presets: [
      { intent: 'meaning', ask: 'askAi.question.lessonMeaning' },
      { intent: 'levels', ask: 'askAi.question.levels' },
    ],
    opensMenu: true,
  },
  'news.item': {
    labelKey: 'askAi.scene.news',
    // News that belongs to no instrument has no symbol, so it needs a text that doesn't mention
    // one.
    subjectKey: ({ symbol }) => (symbol ? 'askAi.subject.newsOf' : 'askAi.subject.news'),
    presets: [
      { intent: 'meaning', ask: 'askAi.question.newsMeaning' },
      { intent: 'price', ask: 'askAi.question.newsPrice' },
    ],
    opensMenu: true,
  },
  'review.market': reviewScene('market', ({ market }) =>
    market ? 'askAi.subject.reviewMarketOf' : 'askAi.subject.reviewMarket',
  ),
  'review.sector': reviewScene('sectors', ({ market }) =>
    market ? 'askAi.subject.reviewSectorsOf' : 'askAi.subject.reviewSectors',
  ),
  'review.dragon': reviewScene('dragon', 'askAi.subject.reviewDragon'),
  'review.news': reviewScene('news', 'askAi.subject.reviewNews'),
  'review.holdings': {
    labelKey: 'askAi.scene.holdings',
    subjectKey: 'askAi.subject.holdings',
    presets: [{ intent: 'today', ask: 'askAi.question.holdingsToday' }],
    opensMenu: true,
  },
  'review.recap': {
    labelKey: 'askAi.scene.stock',
    subjectKey: 'chartAgent.entry.question.symbol',
    presets: [
      { intent: 'levels', ask: 'askAi.question.levels' },
      { intent: 'today', ask: 'askAi.question.today' },
      { intent: 'volume', ask: 'askAi.question.volume' },
    ],
    opensMenu: true,
  },
  'trade.record': {
    labelKey: 'askAi.scene.trade',
    subjectKey: 'askAi.subject.trade',
    presets: [
      { intent: 'timing', ask: 'askAi.question.tradeTiming' },
      { intent: 'since', ask: 'askAi.question.newsPrice' },
    ],
    opensMenu: true,
  },
  orderflow: {
    labelKey: 'askAi.scene.flow',
    // The values are strings, so any text that isn't empty counts as a snapshot, even "0" or
    // "false".
    subjectKey: ({ snapshot }) => (snapshot ? 'askAi.subject.orderflowNow' : 'askAi.subject.orderflow'),
    presets: [
      { intent: 'sides', ask: 'askAi.question.whoLeads' },
      { intent: 'today', ask: 'askAi.question.today' },
    ],
    opensMenu: true,
  },
  'dragon.stock': {
    labelKey: 'askAi.scene.stock',
    subjectKey: 'askAi.subject.dragonStock',
    presets: [
      { intent: 'seats', ask: 'askAi.question.whoBought' },
      { intent: 'levels', ask: 'askAi.question.levels' },
    ],
    opensMenu: true,
  },
  'dragon.seat': {
    labelKey: 'askAi.scene.seat',
    subjectKey: 'askAi.subject.dragonSeat',
    presets: [{ intent: 'habits', ask: 'askAi.question.seatHabits' }],
    opensMenu: true,
  },
  'auction.row': listScene('askAi.subject.auctionRow'),
  'rankings.row': listScene('askAi.subject.rankingRow'),
  dailyBrief: {
    labelKey: 'askAi.scene.brief',
    subjectKey: 'askAi.subject.dailyBrief',
    presets: [{ intent: 'today', ask: 'askAi.question.standsOut' }],
    opensMenu: true,
  },
  'patterns.card': {
    labelKey: 'askAi.scene.pattern',
    subjectKey: 'askAi.subject.pattern',
    presets: [{ intent: 'meaning', ask: 'askAi.question.patternMeaning' }],
    opensMenu: true,
  },
  'wyckoff.card': {
    labelKey: 'askAi.scene.structure',
    subjectKey: 'askAi.subject.wyckoff',
    presets: [{ intent: 'meaning', ask: 'askAi.question.patternMeaning' }],
    opensMenu: true,
  },
  'backtest.summary': backtestScene('askAi.subject.backtest', [
    { intent: 'meaning', ask: 'askAi.question.researchMeaning' },
    { intent: 'weakness', ask: 'askAi.question.backtestWeakness' },
  ]),
  'backtest.zeroTrades': backtestScene('askAi.subject.zeroTrades', [
    { intent: 'why', ask: 'askAi.question.whyNoTrades' },
  ]),
  'backtest.trade': {
    ...backtestScene('askAi.subject.backtestTrade', [{ intent: 'timing', ask: 'askAi.question.tradeTiming' }]),
    labelKey: 'askAi.scene.trade',
  },
  'backtest.optimize': {
    ...backtestScene('askAi.subject.optimization', [{ intent: 'robust', ask: 'askAi.question.holdsUp' }]),
    labelKey: 'askAi.scene.optimization',
  },
  'script.error': {
    labelKey: 'askAi.scene.scriptError',
    subjectKey: 'askAi.subject.scriptError',
    presets: [
      { intent: 'meaning', ask: 'askAi.question.errorMeaning' },
      { intent: 'fix', ask: 'askAi.question.fixError' },
    ],
    opensMenu: true,
  },
  'research.financials': researchScene('askAi.subject.financials'),
  'research.valuation': researchScene('askAi.subject.valuation'),
  'research.ratings': researchScene('askAi.subject.ratings'),
  'research.events': researchScene('askAi.subject.events'),
}

/** A step of the daily review. */
function reviewScene(subject: string, subjectKey: AskScene['subjectKey']): AskScene {
  // The label's key is built from `subject`, not from the row's name: "review.sector" passes
  // "sectors" and gets "askAi.scene.sectors". The table calls these helpers while the module
  // loads, which works because function declarations are hoisted. As constants defined below the
  // table they would throw.
  return {
    labelKey: `askAi.scene.${subject}`,
    subjectKey,
    presets: [{ intent: 'today', ask: 'askAi.question.standsOut' }],
    opensMenu: true,
  }
}

/** A row of a list that ranks instruments. */
function listScene(subjectKey: string): AskScene {
  // Builds a new object for each row, so changing one list's row leaves the other's alone.
  return {
    labelKey: 'askAi.scene.stock',
    subjectKey,
    presets: [
      { intent: 'today', ask: 'askAi.question.today' },
      { intent: 'levels', ask: 'askAi.question.levels' },
    ],
    opensMenu: true,
  }
}

/** A result of the script studio. */
function backtestScene(subjectKey: string, presets: AskScene['presets']): AskScene {
  // Rows that need another label spread this result and set `labelKey` after it. Placed before the
  // spread, their label would be overwritten by this one.
  return { labelKey: 'askAi.scene.backtest', subjectKey, presets, opensMenu: true }
}

/** A card of research data beside the chart. */
function researchScene(subjectKey: string): AskScene {
  // An intent identifies a question within its own scene and is independent of the text's key:
  // "price" here asks what other scenes offer as "today".
  return {
    labelKey: 'askAi.scene.research',
    subjectKey,
    presets: [
      { intent: 'meaning', ask: 'askAi.question.researchMeaning' },
      { intent: 'price', ask: 'askAi.question.today' },
    ],
    opensMenu: true,
  }
}

/** Of the button that asks about whatever stands beside it. */
export const ASK_AI_LABEL_KEY = 'askAi.scene.any'

/**
 * Compared in `presetQuestionText` and in `entryRouteFor`. A row that offers the structure
 * analysis has to use exactly this intent, or it is asked as an ordinary question.
 */
const ONE_CLICK = 'one_click'

/**
 * Names what is asked about when the scene has no row, and so no subject text of its own.
 */
interface QuestionExtras {
  /**
   * Goes before the names of the mentions, which are used only when this is undefined.
   */
  prompt?: string
  mentions?: readonly Mention[]
}

/** The question that an intent of a scene stands for, whole and in its two parts. */
export function presetQuestionText(
  scene: string,
  intent: string,
  values: AskValues = {},
  extras: QuestionExtras = {},
): { subject: string; ask: string; text: string } {
  // Undefined for an unknown scene. The steps below then fall back instead of throwing.
  const row = askSceneOf(scene)
  const subjectKey = typeof row?.subjectKey === 'function' ? row.subjectKey(values) : row?.subjectKey
  const subject = subjectKey ? t(subjectKey, values) : (extras.prompt ?? namesOf(extras.mentions))
  // Checked before the presets, so that it works without a row too. The text holds the subject
  // alone, as in "BTC: ", and the question itself is still to be written.
  if (intent === 'custom') return { subject, ask: '', text: t('chartAgent.entry.question.custom', { subject }) }
  // An intent that the row doesn't know gets the first preset, which is why the order of a row's
  // presets matters. For "watchlist.row" an unknown intent asks the question of "today".
  const preset = row?.presets.find((candidate) => candidate.intent === intent) ?? row?.presets[0]
  // Without a row there is nothing to ask in addition, so the screen's own prompt goes on
  // unchanged.
  if (!preset) return { subject, ask: '', text: subject }
  // Looks at the preset that was found, not at the intent that was passed in. The `ask` key of a
  // "one_click" preset is never translated, since the texts below replace it.
  if (preset.intent !== ONE_CLICK) return joinQuestion(subject, t(preset.ask))
  // The analysis of the chart has a complete question of its own, so the text leaves the subject
  // out, though it is still returned.
  if (row?.oneClick === 'chart') {
    const ask = t('chartAgentStructure.presetQuestion')
    return { subject, ask, text: ask }
  }
  // A bare symbol makes a shorter subject than the scene's text: "BTC" gives "BTC: How is its
  // trend structured?". Without a symbol the scene's subject stands in.
  const { symbol } = values
  return joinQuestion(
    symbol ? t('chartAgent.entry.question.symbol', { symbol }) : subject,
    t('chartAgent.entry.question.oneClick'),
  )
}

/**
 * Takes the intent separately, because a question without a chosen intent is routed as "custom".
 * `askDirectly` adds the object's key to the result and picks the kind of request by `route`
 * first, then by `dispatch`.
 */
export function entryRouteFor(
  { scene, dispatch = 'fill', conversation, data, mentions }: AskAiOptions,
  intent: string,
): AskEntryRoute {
  const route = intent === ONE_CLICK ? 'structure' : 'ask'
  // Only rows marked "target" name an instrument. For the others the request carries no target
  // from here.
  const isAboutTarget = route === 'structure' && askSceneOf(scene)?.oneClick === 'target'
  // Fields without a value are left out altogether, so a reader can test for their presence. A
  // null `data` is dropped in the same way, and a structure analysis carries no data even when the
  // screen gave some. The target is the first mention of the kind "instrument", wherever it stands
  // in the list: a script followed by Bitcoin gives Bitcoin. `limitRequest` uses it when the
  // request names no target itself.
  return withoutUndefined({
    scene,
    intent,
    dispatch,
    route,
    conversation,
    data: route === 'structure' ? undefined : (data ?? undefined),
    presetTarget: isAboutTarget ? mentions?.find(({ kind }) => kind === 'instrument') : undefined,
  })
}

/**
 * Needs both the agent in the page and a row for the scene. `AskAiButton` renders nothing
 * otherwise.
 */
export function isAskAiSceneEnabled(scene: string): boolean {
  return hasPagePart('agent') && askSceneOf(scene) !== undefined
}

/**
 * Falls back to the general label for a scene without a row.
 */
export function askAiSceneLabel(scene: string): string {
  return t(askSceneOf(scene)?.labelKey ?? ASK_AI_LABEL_KEY)
}

/**
 * Checks for an own property, since a plain object also inherits names: "toString" would otherwise
 * return a function in place of a row.
 */
export function askSceneOf(scene: string): AskScene | undefined {
  return Object.hasOwn(ASK_SCENES, scene) ? ASK_SCENES[scene] : undefined
}

/**
 * The two parts are joined by a translated text, so each language decides on their order and on
 * the signs between them.
 */
function joinQuestion(subject: string, ask: string): { subject: string; ask: string; text: string } {
  return { subject, ask, text: t('chartAgent.entry.question.preset', { subject, ask }) }
}

/**
 * No mentions give an empty text, and a single one gives its name without a separator.
 */
function namesOf(mentions: readonly Mention[] = []): string {
  return mentions.map(({ name }) => name).join(t('configUi.common.listSeparator'))
}
