// "Undo that": which of the agent's changes is to be taken back.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { holdsAny } from '#local-services/operations/agent/answerer/words.ts'
import { asPattern } from '#local-services/operations/agent/tools/member/watchlistGroups.ts'
import { ABOUT_LAST, REFUSALS } from '#local-services/operations/agent/wording/refusals.ts'
import type { EarlierAction } from '#local-services/operations/agent/tools/AgentTool.ts'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import type { RequestHandler } from './ClauseRequest.ts'
import { findDrawingType } from './drawingsInRequest.ts'
import { INDICATORS } from './indicatorRequests.ts'
import { indicatorsNamedIn } from './indicatorsInRequest.ts'
import { changesBefore, lastChange, takeBack } from './lastChange.ts'
import { ALERTS, manageAlerts } from './manageAlerts.ts'
import { OTHERS } from './verbs.ts'

const REDOES =
  /\bredo\b|ctrl ?[+-]? ?y\b|\bundo the undo\b|\b(?:un-?did|undone)\b|\bforward again\b|重做|(?:取消|恢复)(?:撤[销回]|复原)|[前往][进前]一步|撤[销掉]了?(?:的|过头)|リドゥ|取り消したの|다시 실행|취소한 거 다시/i
/** What is to come back was deleted: "误删了，找回来", "undelete my trend line". */
const RESTORES =
  /\bun-?delete\b|\bundo delete\b|\b(?:deleted|removed)\b|[误刚][才刚]?(?:不小心)?删|删(?:错|掉的)|刚(?:移除|关掉)|踢错|擦多|撤销删除|消した|削除した|지운|삭제한/i
const SEVERAL =
  /(?:[2-9两二三四五]|几)[步次个]|\b(?:twice|two|three|[2-9] (?:steps|changes|times))\b|全|都|\b(?:all|everything)\b|[2-9三]回|全部|전부|세 번|두 번/i

/** What a text may call a change by, and which of the `deedsOf` it means. Without any of these words, it is the last one. */
const SUBJECTS: readonly { words: RegExp; deeds: RegExp }[] = [
  {
    words: /颜色|参数|\b(?:colou?rs?|settings?|parameters?)\b|色|设定|設定|설정|색/i,
    deeds: /^(?:settings_change|user_drawing_edit|indicator configure|display)/,
  },
  { words: /主题|\btheme\b|テーマ|테마/i, deeds: /^settings_change/ },
  { words: /布局|版面|\blayout\b|レイアウト|레이아웃/i, deeds: /^layout/ },
  { words: /缩放|\bzoom\b|ズーム|확대/i, deeds: /^view/ },
  { words: /自选|分组|群组|\b(?:watch ?list|group|list)\b|ウォッチ|관심|그룹/i, deeds: /^watchlist/ },
  { words: /脚本|代码|\b(?:script|code)\b|スクリプト|스크립트/i, deeds: /^script_(?:save|manage)/ },
  { words: /[计計][划画]|那笔|\b(?:plan|trade|note)\b|計画|계획/i, deeds: /^review/ },
]
const REMOVALS = /^(?:indicator close|indicator_clear|erase|watchlist_change remove)/

export const undo: RequestHandler = async (answering, request) => {
  const { text } = request
  if (REDOES.test(text)) return answering.say(REFUSALS.noRedo)
  if (holdsAny(text, ALERTS) && !lastChange(answering)?.action.alertProposal)
    return manageAlerts(answering, { ...request, change: 'remove' })
  const isRestored = RESTORES.test(`${request.before}\n${text}`)
  if (isRestored && findDrawingType(text) !== undefined) return answering.say(ABOUT_LAST.onChart)
  const meant = isRestored ? REMOVALS : deedsNamedIn(answering, text)
  const changes = changesBefore(answering).filter(({ action }, place, all) =>
    deedsOf(action, all.slice(0, place)).some((deed) => meant.test(deed)),
  )
  // "Undo all of that" is about the last answer.
  const isForAll = holdsAny(text, OTHERS) && !/\b(?:that|this|it)\b|[这那]/i.test(text)
  await takeBack(answering, request, isForAll ? changes : changes.slice(-1))
  if (isForAll || changes.length < 2 || !SEVERAL.test(text)) return
  answering.startParagraph()
  answering.say(REFUSALS.onlyLastUndone)
}

/** "Undo the MACD you added" leaves a line alone that was drawn since. */
function deedsNamedIn({ reading }: Answering, text: string): RegExp {
  const named = indicatorsNamedIn(text, reading.request.indicators)
  if (named.length > 0) return RegExp(`^indicator \\w+ (?:${named.map(asPattern).join('|')})`)
  if (holdsAny(text, INDICATORS)) return /^indicator/
  const subjects = SUBJECTS.filter(({ words }) => words.test(text))
  if (subjects.length > 0) return RegExp(subjects.map(({ deeds }) => deeds.source).join('|'))
  return findDrawingType(text) === undefined ? /^/ : /^(?:user_drawing_edit|draw|erase)/
}

/**
 * What an action has done: "indicator open MACD", "draw", "watchlist_change remove". An indicator that was there before it
 * has got another look or other parameters: "indicator configure MACD".
 */
function deedsOf(action: AgentAction, before: readonly EarlierAction[]): string[] {
  const { type, chartOps = [], chartOpResults = [], watchlistChange } = action
  const wasThere = (id: string) => !id.includes('#') || before.some((one) => objectsOf(one.action).includes(id))
  const ops = chartOps.map((op, place) => {
    if (op.kind !== 'indicator') return op.kind
    const [id] = chartOpResults.find(({ index }) => index === place)?.objectIds ?? []
    const way = op.indicator.op === 'open' && id && wasThere(id) ? 'configure' : op.indicator.op
    return `indicator ${way} ${op.indicator.indicatorId}`
  })
  return [`${type} ${watchlistChange?.op}`, ...ops]
}

function objectsOf({ chartOpResults = [] }: AgentAction): string[] {
  return chartOpResults.flatMap(({ objectIds }) => objectIds)
}
