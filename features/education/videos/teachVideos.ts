// The list of films: the two that the page knows by itself, and those of the service.
import type { Translate } from '#app/i18n/i18n.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { fieldsOf, isOneOf, listOf } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import {
  TEACH_FILMS,
  TEACH_VIDEO_TYPES,
  type TeachVideoItem,
  type TeachVideoType,
} from '#packages/core/wire/teachVideos.ts'
import { TEACH_VIDEO_MEDIA_ORIGIN } from '#services/config/options.ts'
import { apiRequest } from '#services/http/apiRequest.ts'
import type { TeachVideoCategory } from './teachVideoScreen.ts'

/**
 * The film and its poster share this stem and differ only in the ending. The test reads the same
 * path under public, so both have to change together.
 */
const TEACH_VIDEO_MEDIA_BASE = `${TEACH_VIDEO_MEDIA_ORIGIN}/teachvideo/20261001/agent-intro-2-1849e770258f`

/**
 * Counted before the entries are read, so unusable ones use up places too.
 */
const MAX_LISTED = 200
const [KB, MB, GB] = [2 ** 10, 2 ** 20, 2 ** 30]

/**
 * The Record type makes the compiler ask for a label as soon as a type is added.
 */
export const TEACH_VIDEO_TYPE_LABEL_KEYS: Record<TeachVideoType, string> = {
  novice: 'panelExtras.teachVideo.typeNovice',
  professional: 'panelExtras.teachVideo.typeProfessional',
  advanced: 'panelExtras.teachVideo.typeAdvanced',
}

/**
 * 'all' is no type of a film, so it has to be handled before a filter value is compared with an
 * item's type.
 */
export const TEACH_VIDEO_TYPE_FILTERS = [
  { value: 'all', labelKey: 'panelExtras.teachVideo.typeAll' },
  ...TEACH_VIDEO_TYPES.map((value) => ({ value, labelKey: TEACH_VIDEO_TYPE_LABEL_KEYS[value] })),
] as const

/** The film that each place of the workbench shows. */
export const VIDEO_OF_CATEGORY: Record<TeachVideoCategory, string> = {
  strategy: 'bundled-strategy-backtest',
  agent: 'agent-intro-2',
  indicators: 'learning-indicators',
  'stock-picker': 'learning-stock-picker',
  replay: 'learning-replay',
}

/** The first match decides. What no row matches is told as it is. */
const FAILURE_TEXTS: [pattern: RegExp, key: string][] = [
  [/无效的响应格式|INVALID_JSON|Unexpected token|Not Found|404/i, 'errorEmpty'],
  [/Failed to fetch|Network_?Error|超时|time-?out/i, 'errorNetwork'],
  [/(?:请求失败|HTTP).*5\d\d|服务器|server error/i, 'errorUnavailable'],
]

/**
 * Gives a film for 'strategy' and 'agent' and undefined for any other category. The ids come from
 * VIDEO_OF_CATEGORY, so a lookup by category finds the same film. The later spreads win: the
 * table's values lie over the common ones, and the fields written out lie over both.
 */
export function builtinTeachVideo(category: string, t: Translate): TeachVideoItem | undefined {
  const common = { type: 'novice', contentType: 'video/mp4', sortOrder: 0, createdAt: '', updatedAt: '' } as const
  if (category === 'strategy') {
    // This film lies beside the module, so its address is resolved against import.meta.url, while
    // the agent's film comes from the media origin.
    return {
      ...common,
      ...TEACH_FILMS['strategy-backtest'],
      id: VIDEO_OF_CATEGORY.strategy,
      title: t('residualUi.teachVideo.strategyBacktest'),
      videoUrl: new URL('./strategy-backtest.mp4', import.meta.url).href,
      fileName: '5.策略回测功能.mp4',
    }
  }
  if (category === 'agent') {
    return {
      ...common,
      ...TEACH_FILMS['agent-intro-2'],
      id: VIDEO_OF_CATEGORY.agent,
      title: t('chartAgent.panel.tutorial'),
      videoUrl: `${TEACH_VIDEO_MEDIA_BASE}.mp4`,
      coverUrl: `${TEACH_VIDEO_MEDIA_BASE}-poster.jpg`,
      fileName: 'agent-intro-2.mp4',
    }
  }
  return undefined
}

/**
 * Cuts the list, drops the entries that cannot be read, then sorts. The sort is stable, so films
 * with the same sortOrder keep the order of the reply. A failed request is not caught here: it
 * reaches the caller, who can word it with teachVideoErrorMessage.
 */
export async function fetchTeachVideos(signal: AbortSignal): Promise<TeachVideoItem[]> {
  const reply = await apiRequest<unknown>(OPERATIONS_ROUTES.helpVideos, { signal })
  return listOf(reply)
    .slice(0, MAX_LISTED)
    .flatMap((item) => readTeachVideo(item) ?? [])
    .sort((a, b) => a.sortOrder - b.sortOrder)
}

/** None for 0 bytes. */
export function formatVideoFileSize(bytes?: number): string {
  // Covers undefined and NaN as well as 0.
  if (!bytes) return ''
  // The limits belong to the larger unit: exactly 2 ** 20 bytes is 1.0MB, and 1536 bytes is 1.5KB.
  if (bytes < MB) return `${(bytes / KB).toFixed(1)}KB`
  return bytes < GB ? `${(bytes / MB).toFixed(1)}MB` : `${(bytes / GB).toFixed(2)}GB`
}

export function teachVideoErrorMessage(error: unknown, t: Translate): string {
  // A thrown value that is no Error has no message to show, and ends at the generic text.
  const message = error instanceof Error ? error.message : ''
  // The client words its messages in the interface language, so its codes are read too.
  const facts = error instanceof HttpError ? `${message} ${error.code} HTTP ${error.status}` : message
  // An HttpError with status 503 adds "HTTP 503" to the facts, which the third row matches. The
  // patterns carry no g flag, so test() keeps no position between calls.
  const key = FAILURE_TEXTS.find(([pattern]) => pattern.test(facts))?.[1]
  if (key) return t(`panelExtras.teachVideo.${key}`)
  // Shows the bare message and not the facts, so the code and the status stay out of the user's
  // sight.
  return message || t('panelExtras.teachVideo.errorGeneric')
}

/**
 * Builds the item field by field, so nothing unknown in the reply gets through. Only a missing id
 * or title rejects it. A strange type becomes 'novice', a missing sortOrder 0, and the optional
 * fields are left out altogether.
 */
function readTeachVideo(value: unknown): TeachVideoItem | undefined {
  const { id, title, type, description, fileSize, durationSec, sortOrder, ...item } = fieldsOf(value)
  if (!trimmedText(id) || !trimmedText(title)) return undefined
  const coverUrl = readMediaUrl(item['coverUrl'])
  return {
    id: trimmedText(id),
    title: trimmedText(title),
    type: isOneOf(type, TEACH_VIDEO_TYPES) ? type : 'novice',
    videoUrl: readMediaUrl(item['videoUrl']),
    ...(trimmedText(description) && { description: trimmedText(description) }),
    ...(coverUrl && { coverUrl }),
    fileName: trimmedText(item['fileName']),
    contentType: trimmedText(item['contentType']),
    ...(isFiniteNumber(fileSize) && { fileSize }),
    ...(isFiniteNumber(durationSec) && { durationSec }),
    sortOrder: isFiniteNumber(sortOrder) ? sortOrder : 0,
    createdAt: trimmedText(item['createdAt']),
    updatedAt: trimmedText(item['updatedAt']),
  }
}

/** Empty for anything but a web address, such as a script in its place. */
function readMediaUrl(value: unknown): string {
  const text = trimmedText(value)
  // Relative addresses need a base. Where there is no location, as outside a browser, a fixed one
  // takes its place.
  const base = globalThis.location?.href ?? 'https://localhost'
  // canParse comes first because new URL throws on bad input. The text is returned as it was
  // given, not resolved: '/a.mp4' takes the page's protocol and passes, while 'javascript:…' gives
  // an empty string.
  return URL.canParse(text, base) && /^https?:$/.test(new URL(text, base).protocol) ? text : ''
}
