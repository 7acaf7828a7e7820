// Requests that replay the chart from an earlier bar on, or steer the replay that runs.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { numberOf, withoutDates } from '#local-services/operations/agent/answerer/datesInQuestion.ts'
import { namesInQuestion } from '#local-services/operations/agent/answerer/namesInQuestion.ts'
import { takeTimeframe } from '#local-services/operations/agent/answerer/timeframesInQuestion.ts'
import { REFUSALS } from '#local-services/operations/agent/wording/refusals.ts'
import { MAX_REPLAY_STEPS } from '#packages/core/agent/actions/ChartOp.ts'
import { DEFAULT_REPLAY_SPEED, REPLAY_SPEED_BOUNDS as SPEEDS } from '#packages/core/chart/replaySpeed.ts'
import type { ClauseRequest, RequestHandler } from './ClauseRequest.ts'
import { lastBars, showTimeframe, spanIn } from './displayRequests.ts'
import { namesUnlisted } from './instrumentsInRequest.ts'

const EXIT =
  /退出|离开|结束|停止|关(?:[闭掉]|了)|不回放了|不放了|回到?(?:[实即]时|现在|最新)|跳到最新|\b(?:stop|end|exit|quit|leave|close|outta|out of)\b|\b(?:back|return|go) (?:to )?(?:live|real[- ]?time|now)\b|終了|やめ|リアルタイムに|今に戻|꺼|종료|중지|끝내|나가기|실시간으로/i
const PAUSE = /暂停|停|\b(?:pause|hold on|hold|freeze)\b|一時停止|[止と]めて|일시 ?정지|멈춰/i
const FASTER =
  /快[点一速]|快进(?!\d)|加快|加速|太慢|\b(?:fast(?:er)?|speed (?:it )?up|quicker|too slow)\b|[速早]く|遅すぎ|빠르게|빨리|더 빨/i
const SLOWER =
  /慢[点一速慢]|放慢|[减減]速|太快|\b(?:slower|slow(?:ly)?(?: (?:it )?down)?|too fast)\b|遅く|ゆっくり|速すぎ|느리게|천천히/i
const SPEED =
  /(\d+(?:\.\d+)?|[两二三四五六八十])\s*(?:倍|x\b|times|배)|(?:倍速|\bspeed)\s*(?:[为是]|to |of )?(\d+(?:\.\d+)?)/i
const NAMED_SPEEDS: readonly { words: RegExp; speed: number }[] = [
  { words: /\b(?:double|twice)\b/i, speed: 2 },
  { words: /\bhalf\b|半速/i, speed: SPEEDS.min },
  { words: /拉满|最快|\b(?:full|max(?:imum)?|top) speed\b/i, speed: SPEEDS.max },
  { words: /正常|原速|\bnormal\b/i, speed: DEFAULT_REPLAY_SPEED },
]
/** The speed with the words around it: "at double speed", "用两倍速". */
const AT_SPEED = RegExp(
  String.raw`(?:\bat |[以用])?(?:${[SPEED, FASTER, SLOWER, ...NAMED_SPEEDS.map(({ words }) => words)].map(({ source }) => source).join('|')})(?: speed\b|速度?|속도?)?(?:で|으?로)?`,
  'i',
)
const RESUMES = /继续|接着[放走播]|\b(?:resume|continue|carry on|go on|unpause|keep going)\b|再开|再開|続[けき]|계속/i
const PLAYS = /播放|自[动動]|[放跑]吧$|\b(?:play|autoplay|let it run)\b|再生|재생/i
const STEPS =
  /前[进進]|往[前后][走推放一]|下一?[根天]|再[来走放][一两二三四五\d]+根|走[一两二三四五六七八九十\d]*[根步]|一步|(?:快[进转]|跳过)\d+根|单步|步进|\b(?:step|forward|next|advance|skip|one more bar|bars? (?:ahead|at a time))\b|進めて|次の足|\d本|ステップ|다음 봉|한 봉|앞으로|한 칸|진행/i
const COUNT =
  /(\d+|[一两二三四五六七八九十]+|one|two|three|four|five|six)\s*(?:more )?(?:[根步本]|bars?\b|candles?\b|steps?\b|봉|칸|개)/i
/** A replay runs forwards and without an end, and its pace is a speed. */
const BACKWARDS = /[后後倒]退|退[一两回到]|倒[带回]|往回|上一根|\brewind\b|\bback\b|戻|뒤로/i
/** Also "use the R key for the replay". */
const BEYOND =
  /[进转]到|为止|\b(?:until|till)\b|\b(?:forward|ahead|skip)\b.*\bto\b|まで|까지|[每一两]两?秒|\bper second\b|秒に|键|\bkey\b|キー(?!タ)|단축키/i
export const REPLAY =
  /回放|重[播放走演]|再?放一遍|复盘(?=模式|[\s，。]*$|.*根)|逐根|一根一?根|\b(?:re-?play|play(?:ing)? back|relive|(?:bar|candle) by (?:bar|candle))\w*|リプレイ|一本ずつ|리플레이/i
/** Where a replay is to begin. "From a random date" leaves that open. */
const FROM =
  /[从自](?!己|[动動]|随)|起[点始]|\b(?:from(?! an?(?:y| random)\b)|since|starting point|start (?:at|on))\b|(?<!適当な日)から|부터/i
const STARTS = /[开開]始|打开|进入|启动|\b(?:start|begin|open|restart|on)\b|[开開][始启]|始め|开始|開始|시작|켜/i
/** A replay ends when the user wants it to. */
const END = /(?:[到至]|\b(?:until|till|to)\b)(?=[^，。,]*\d)[^，。,]+$|(?<=から|부터)[^、,]*\d[^、,]*(?:まで|까지)/i
/** "200 bars back", "100根K线前", "the last 50 bars" */
const BARS_BACK =
  /(\d+)\s*[根本个]?\s*(?:K[线棒]|bars?|candles?|봉)?\s*(?:之?前|ago|back|earlier|전)|(?:\b(?:last|past)|最近|过去|直近|최근)の?\s*(\d+)\s*(?:根K?|本|bars?\b|candles?\b|봉)/i

/** "From this candle", "从这里": the agent doesn't know which. */
const THERE =
  /[这那](?:根|里|[天日])|起点|再放一遍|\bstarting point\b|\b(?:here|there|this (?:bar|candle))\b|この足|ここ|이 봉|여기/i

export const controlReplay: RequestHandler = async (answering, request) => {
  const { text } = request
  const { replay } = answering.reading.request
  // "1月から再生"
  const isNamed = REPLAY.test(text) || (PLAYS.test(text) && FROM.test(text))
  if (EXIT.test(text) && (isNamed || !PAUSE.test(text))) return answering.use('control_replay', { op: 'exit' })
  // "Replay from March 2 and pause": it stands still where it begins.
  const isToBegin = isNamed && !replay
  const isFromDay = isToBegin && FROM.test(text) && spanIn(answering, text) !== undefined
  if (BEYOND.test(text) && !isFromDay) return false
  const count = COUNT.exec(text)?.[1]
  const speed = count && STEPS.test(text) ? undefined : speedIn(text, replay?.speed)
  // "Replay at double speed" begins one when none is running.
  if (speed && !isToBegin) return answering.use('control_replay', { op: 'set_speed', speed })
  if (RESUMES.test(text) && !FROM.test(text)) return answering.use('control_replay', { op: 'play' })
  if (PAUSE.test(text) && !isFromDay) return answering.use('control_replay', { op: 'pause' })
  const isStart = FROM.test(text) || BARS_BACK.test(text) || STARTS.test(text)
  if (BACKWARDS.test(isNamed ? text.replace(BARS_BACK, ' ').replace(REPLAY, ' ') : text)) return false
  if (isNamed && (isStart || !STEPS.test(text))) return startReplay(answering, request)
  const steps = Math.min(MAX_REPLAY_STEPS, numberOf(count))
  if (STEPS.test(text)) return answering.use('control_replay', { op: 'step', steps })
  return PLAYS.test(text) && !FROM.test(text) ? answering.use('control_replay', { op: 'play' }) : false
}

function speedIn(text: string, present = DEFAULT_REPLAY_SPEED): number | undefined {
  const factor = SPEED.exec(text)?.slice(1).find(Boolean)
  const named = factor ? numberOf(factor) : NAMED_SPEEDS.find(({ words }) => words.test(text))?.speed
  const step = FASTER.test(text) ? 2 : SLOWER.test(text) ? 0.5 : undefined
  const speed = named ?? (step && present * step)
  return speed && Math.min(SPEEDS.max, Math.max(SPEEDS.min, speed))
}

/** On the day that the request names. One that names none begins in the middle of what the chart shows. */
async function startReplay(answering: Answering, request: ClauseRequest): Promise<void> {
  const { visibleFromMs, visibleToMs } = answering.reading.request.context!
  // "Up from last month" compares with it, but here it is where the replay begins.
  const speed = AT_SPEED.exec(request.text)?.[0]
  const whole = request.text.replace(speed ?? '', ' ')
  const [end = ''] = END.exec(whole) ?? []
  const text = whole.replace(end, ' ').replaceAll(/\bfrom /gi, 'on ')
  const { names } = namesInQuestion(text, answering.reading.markets.catalogue)
  const asked = names.reduce((rest, name) => rest.replaceAll(name, ' '), takeTimeframe(text).rest)
  const rest = asked.replace(BARS_BACK, ' ')
  const back = BARS_BACK.exec(text)?.slice(1).find(Boolean)
  const named = (back ? await lastBars(answering, Number(back)) : spanIn(answering, text))?.from
  const isOpen = FROM.test(whole) || THERE.test(text) || namesUnlisted(answering, request.before)
  // The bottom of a month ("10月底部") isn't its end, and a number beside the date may be a part of it.
  if (named ? /\d|底部/.test(withoutDates(rest)) : isOpen) return answering.say(REFUSALS.whichDay)
  await showTimeframe(answering, takeTimeframe(request.text).timeframe)
  request.details.take('days', 'otherDays', 'time')
  request.details.leaveOut(end)
  const from = named ?? new Date((visibleFromMs + visibleToMs) / 2).toISOString()
  await answering.use('control_replay', { op: 'start', from })
  if (speed) await answering.use('control_replay', { op: 'set_speed', speed: speedIn(speed)! })
}
