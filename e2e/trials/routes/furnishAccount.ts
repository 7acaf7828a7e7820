// An account that holds a record of every kind, and sound requests about those records. A route needs no sample to be
// tried, but only with one do malformed requests get past its first check.
import { COIN, FUTURE, market, SHARE } from '#local-services/data/dataService.testing.ts'
import { AgentClient, chartOf, question } from '#local-services/operations/agent/agent.testing.ts'
import { ruleOf, START_MS } from '#local-services/operations/alerts/alerts.testing.ts'
import type { TestAccount } from '#local-services/operations/client.testing.ts'
import type { AgentProject } from '#packages/core/agent/conversations.ts'
import type { AgentChartContext } from '#packages/core/agent/AgentChartContext.ts'
import type { ActionReceipt } from '#packages/core/agent/actions/ActionReceipt.ts'
import { BUILT_IN_MODEL_ID, CHART_AGENT_ROOT, TURN_PRESETS } from '#packages/core/agent/contract.ts'
import type { AlertSyncResponse } from '#packages/core/wire/alerts.ts'
import type { DrillProfile } from '#packages/core/training/drillProfile.ts'
import { COMMUNITY_ROOT } from '#packages/core/wire/community.ts'
import { SKILLS_ROOT } from '#packages/core/wire/communitySkills.ts'
import { DATA_ROUTES as DATA } from '#packages/core/wire/dataRoutes.ts'
import type { OfficialToday } from '#packages/core/wire/drillHub.ts'
import { MIN_QUESTION_DAYS, type DrillSessionView } from '#packages/core/wire/drills.ts'
import type { NotificationPage } from '#packages/core/wire/notifications.ts'
import { OPERATIONS_ROUTES as ROUTES, type UploadedImage } from '#packages/core/wire/operationsRoutes.ts'
import type { ScriptSyncResponse, ScriptVersion } from '#packages/core/wire/scriptSync.ts'
import { canvasSamples, holdingDaySamples, recordHoldingDay, reviewSamples, runCanvas } from './reviewRecords.ts'
import type { Sample, Sending, Target } from './Target.ts'

/** It stands in everything that only the account's owner may read, and in no id. */
export const PRIVATE = 'private_to_its_owner'

/**
 * The marker sits in a comment of the script, so it travels wherever the source is shown.
 * `closedScript` is published with this code and `sourceVisible: false`, and a reply that gives
 * its source to somebody else is recognised by the marker.
 */
const CODE = `//@version=5\nstrategy("Cross")\n// ${PRIVATE}\nif close > open\n    strategy.entry("L", strategy.long)`
/**
 * Both the stored records and the sample requests name this symbol, which is how the samples come
 * to meet data that exists.
 */
const SYMBOL = '600519.SH'
const PHONE = '13800138000'
const NEW_PASSWORD = 'another-pw1'
const BOUNDARY = 'boundary'
/**
 * The content opens with the GIF signature and goes on with the marker, so the picture's bytes are
 * recognisable as the owner's if another user receives them.
 */
const IMAGE_FORM = formWith('file', `GIF89a${PRIVATE}`)
const AUDIO_FORM = formWith('audio', 'RIFF')

/**
 * Builds a multipart body with one part by hand. The boundary in the header must be the one in the
 * body, an empty line has to part the head from the content, and the last boundary ends in two
 * more hyphens. The body is a Buffer because `Target` sends a Buffer untouched, while anything
 * else would become JSON.
 */
function formWith(name: string, content: string) {
  const head = `Content-Disposition: form-data; name="${name}"; filename="a"`
  return {
    headers: { 'Content-Type': `multipart/form-data; boundary=${BOUNDARY}` },
    body: Buffer.from(`--${BOUNDARY}\r\n${head}\r\n\r\n${content}\r\n--${BOUNDARY}--\r\n`),
  }
}

/**
 * What `furnishAccount` returns outlives a restart, since it names only stored records.
 * `FurnishedAccount` adds the stream connection, which does not, so the probes take that type.
 */
type Furnished = Awaited<ReturnType<typeof furnishAccount>>
export type FurnishedAccount = Awaited<ReturnType<typeof connectAccount>>

/**
 * Works in three steps: it stores the records one after another, gathers their ids, and builds the
 * samples from those ids. The calls run in sequence because later ones need what earlier ones
 * returned. It has to finish before `Target.keep`, as `restore` brings back just what was stored
 * by then, and the ids and codes in the samples must still be found afterwards.
 */
export async function furnishAccount(target: Target) {
  const { services } = target
  const account = await services.register()
  // Every record made through this helper belongs to the account, because its token goes with the
  // call. Unless the caller names another type, the answer is taken to hold an `id`; that is a
  // promise to the compiler and is not checked here.
  const call = <Data = { id: string }>(path: string, body?: unknown, method?: string) =>
    services.call<Data>(path, { token: account.token, body, method })
  // The given fields are spread last and so win over the title and the code. Without a `code` of
  // its own, each published script carries the marker in its source.
  const publish = async (fields: object) =>
    (await call(`${COMMUNITY_ROOT}/my/scripts`, { title: 'Cross', code: CODE, ...fields })).id

  await call(ROUTES.watchlist, entryOf(PRIVATE))
  await call(ROUTES.sync, storesOf(PRIVATE))
  await call(ROUTES.drawings, { drawingsMap: { [SYMBOL]: [{ text: PRIVATE }] } })
  const content = { localId: 'local', title: PRIVATE }
  const write = (script: object) =>
    call<ScriptSyncResponse>(ROUTES.scriptsSync, { scripts: [{ ...content, ...script }] })
  // The account is new, so the first script that comes back is taken to be the one just written.
  // The second write names it by its id, returns the server's update time as milliseconds instead
  // of a date text, and differs in the code by one line break. The list of versions read next must
  // have an entry, because `scriptVersion` is used without a check.
  const [stored] = (await write({ code: CODE })).pulled
  const script = stored!.id
  await write({ id: script, code: `${CODE}\n`, cloudUpdatedAt: Date.parse(stored!.updatedAt) })
  const [scriptVersion] = await call<ScriptVersion[]>(`${ROUTES.scripts}/${script}/versions`)
  // The secret itself is private, but the handle returned for it goes into `ids` and into the
  // webhook fields of the alert samples.
  const { handle } = await call<{ handle: string }>(ROUTES.alertSecrets, { secret: PRIVATE })
  // `rule` is the client's own id for this alert. One of the alert samples deletes by that name,
  // so the two must stay the same.
  const alerts = [ruleOf('rule', 'price_above', { price: 1, operator: 'greater_than' }, { name: PRIVATE })]
  const [alert] = (await call<AlertSyncResponse>(ROUTES.alertsSync, { alerts })).data
  // The form goes through `target.send`, which leaves a Buffer as it is. Spreading the account
  // supplies the token; its other fields do no harm, since `Target` picks out the method, path,
  // body, token and headers alone.
  const upload = await target.send('operations', {
    ...IMAGE_FORM,
    method: 'POST',
    path: ROUTES.uploadImage,
    ...account,
  })
  // `target.send` gives the reply as text, whatever its status. If the upload is refused, the
  // trial stops at this parsing or where `image.objectKey` is read, before any route is tried.
  const image = (JSON.parse(upload.text) as { data: UploadedImage }).data
  const ticket = await call(ROUTES.tickets, { subject: PRIVATE, content: PRIVATE, category: 'bug' })
  const context = chartOf(services, SYMBOL)
  const agent = new AgentClient(services, account)
  const turn = await agent.answer(question({ question: PRIVATE, context }))
  // The wording asks for something to be done, and the answer has to propose an action, as
  // `proposal.action` is read without a check. The action is not carried out here; the execute,
  // undo and receipt samples refer to it.
  const proposal = await agent.answer(question({ question: 'Tell me when it rises above 900,000', context }))
  // The action's id and the hash of the context it was proposed in stay together, because the
  // three action samples send them as a pair.
  const actionOf = { actionId: proposal.action!.id, contextHash: proposal.contextHash }
  const { project } = await agent.call<{ project: AgentProject }>('/projects', { title: PRIVATE })
  await agent.call(`/turns/${turn.id}/feedback`, { rating: 'up', comment: PRIVATE })
  // The builder that yields sample requests also furnishes the account: here the requests are
  // carried out with the marker as their text, and further down the same ones become samples with
  // plain text. A sample starts with its method, whereas `call` takes the path first.
  for (const [method, path, body] of reviewSamples(PRIVATE)) await call(path, body, method)
  const holdingDays = await recordHoldingDay(services, account.token, PRIVATE)
  const canvas = await runCanvas(target, account.token, PRIVATE)
  // Three kinds of hidden script are needed. This one is private, the next is published and then
  // withdrawn, and both have the marker in the description as well. `closedScript` stays public
  // with its source hidden, so there the marker stands in the code but not in the description,
  // which others may read.
  const privateScript = await publish({ description: PRIVATE, visibility: 'private' })
  const unpublishedScript = await publish({ description: PRIVATE })
  await call(`${COMMUNITY_ROOT}/my/scripts/${unpublishedScript}/unpublish`, {}, 'PUT')
  // The board name carries no marker, because boards and searches show it to other players. It
  // begins with the letters that a drill sample searches for, `own`.
  const profile = await call<DrillProfile>(`${ROUTES.drills}/me/profile`, { boardName: 'Owner' }, 'PUT')
  const drill = await call<DrillSessionView>(`${ROUTES.drills}/sessions`, { questionDays: MIN_QUESTION_DAYS })
  const { questions } = await call<OfficialToday>(`${ROUTES.drills}/official/today`)
  const skillFields = { name: 'Skill', summary: 'S', text: 'How strong is it?' }
  // The vote and report samples concern somebody else's skill, so a second account writes one. The
  // skill fields have no marker, since the account's own skill is made from them too.
  const neighbour = await services.register()
  const othersSkill = await services.call<{ id: string }>(SKILLS_ROOT, { token: neighbour.token, body: skillFields })
  // Only who has used a skill may vote on it.
  await call(`${SKILLS_ROOT}/${othersSkill.id}/use`, {})
  // Each value here is put into each open part of a route's path, whatever its name says, so an
  // alert's id is also tried as a script's. These 26 ids become 27 with the connection, and a path
  // with two open parts then gives 27 × 27 = 729 requests for each sample. One more id would make
  // that 784. `image` must remain the stored file's name, because a probe compares it with the
  // files in the data folder.
  const ids = {
    user: account.id,
    symbol: SYMBOL,
    script,
    scriptVersion: scriptVersion!.id,
    handle,
    alert: alert!.id,
    version: '1',
    image: image.objectKey,
    ticket: ticket.id,
    holding: 'holding',
    notice: (await call<NotificationPage>(ROUTES.notifications)).items[0]!.id,
    privateScript,
    unpublishedScript,
    closedScript: await publish({ sourceVisible: false }),
    comment: (await call(`${COMMUNITY_ROOT}/scripts/${privateScript}/comments`, { content: PRIVATE })).id,
    turn: turn.id,
    proposal: proposal.id,
    conversation: turn.conversationId,
    project: project.projectId,
    holdingDay: holdingDays[0]!.day,
    canvas: canvas.id,
    canvasRun: canvas.lastRun!.id,
    skill: (await call(SKILLS_ROOT, skillFields)).id,
    challenge: questions[0]!.challengeId,
    player: profile.publicId!,
    drill: drill.id,
  }
  // Texts in these requests are plain words in place of the marker. An intruder sends them too,
  // and a row holding the marker counts as the owner's, so the intruder's own writes would
  // otherwise be reported. Order matters within a route: its first sample alone serves for foreign
  // origins and for reading everything back. Routes without a sample get the fields of all samples
  // merged, where a later sample wins over an earlier one with the same field name.
  const samples = [
    ...(await accountSamples(target, account)),
    ...workspaceSamples(ids),
    ...reviewSamples('Text'),
    ...holdingDaySamples(holdingDays),
    ...canvasSamples(canvas, turn.id),
    ...alertSamples(ids),
    ...communitySamples(ids, account.username),
    ...skillSamples(ids.skill, othersSkill.id),
    ...agentSamples(ids, context, actionOf),
    ...drillSamples(ids, drill.startIndex + 1),
  ].map(toSending)
  // A `Sample` has no place for headers, and a form needs its content type, so the forms are added
  // after the conversion.
  for (const path of [ROUTES.uploadImage, ROUTES.uploadAvatar]) samples.push({ method: 'POST', path, ...IMAGE_FORM })
  samples.push({ method: 'POST', path: `${CHART_AGENT_ROOT}/voice:transcribe`, ...AUDIO_FORM })
  return { ...account, ids, samples }
}

/** Adds what ends with the services: a stream of market data, and the requests that may name it. */
export async function connectAccount(target: Target, { ids, samples, ...account }: Furnished) {
  // Restarting the services ends the stream, so this has to run again after each `restore`. The
  // new connection id goes into copies, which leaves the furnished account unchanged for the next
  // route.
  const connection = await target.openStream(account.token)
  return {
    ...account,
    ids: { ...ids, connection },
    samples: [...samples, ...dataSamples({ connection }).map(toSending)],
  }
}

/**
 * Lets each builder below state which ids it uses. If one of them is dropped from `ids`, the call
 * no longer compiles.
 */
type Ids<Name extends string> = Record<Name, string>

/**
 * Token and headers stay unset, since each probe adds those of the person it plays. A missing body
 * remains undefined, and the request is then sent without content.
 */
function toSending([method, path, body]: Sample): Sending {
  return { method, path, body }
}

function entryOf(stockName: string) {
  return { symbol: SYMBOL, stockName, stockMarket: 'SH', stockType: 'stock' }
}

/**
 * The store's key has to match the one that the reading sample asks for in
 * `?keys=drawing-templates`.
 */
function storesOf(name: string) {
  return { stores: { 'drawing-templates': { data: { state: { name } }, baseServerUpdatedAt: 0 } } }
}

/** They name other people than the account, because anybody who knows a password or a code is meant to get in. */
async function accountSamples({ services }: Target, { password }: TestAccount): Promise<Sample[]> {
  const [contact, newPassword] = ['newcomer@kestrune.example', NEW_PASSWORD]
  // Filling the form also yields a code, which the samples for verifying, resetting and binding
  // send again. Every route starts from restored data, so a code used up on one route is there
  // again for the next.
  const form = await services.fillRegistration({ phone: PHONE })
  const { code, legalConsents } = form
  // The password sample appends an `x` to the current password, so as it stands it does not give
  // the account's real one.
  return [
    ['POST', ROUTES.errorReport, { records: [{ message: 'Failed' }], environment: 'trial', release: '1' }],
    ['POST', ROUTES.registerByPhone, form],
    ['POST', ROUTES.registerByEmail, await services.fillRegistration()],
    ['POST', ROUTES.login, { account: contact, password: newPassword }],
    [
      'POST',
      ROUTES.loginWithCode,
      { account: contact, code: await services.requestCode(contact, 'login'), legalConsents },
    ],
    ['POST', ROUTES.sendCode, { target: 'other@kestrune.example', purpose: 'login' }],
    ['POST', ROUTES.verifyCode, { target: PHONE, purpose: 'register', code }],
    ['POST', ROUTES.resetPassword, { account: contact, code, newPassword }],
    ['POST', ROUTES.refresh, { refreshToken: 'none' }],
    ['GET', `${ROUTES.checkUsername}?username=newcomer`],
    ['POST', ROUTES.crashReport, { reason: 'crashed', exitCode: 1 }],
    ['GET', `${ROUTES.dailyBriefs}?session=noon&startDate=2026-02-02&endDate=2026-02-27&page=1&limit=5`],
    ['GET', `${ROUTES.dailyBriefs}/2026-02-27-close.svg?language=en`],
    ['POST', ROUTES.consents, { kind: 'AI_DATA_PROCESSING', version: '1' }],
    ['PATCH', ROUTES.me, { name: 'Trader' }],
    ['POST', ROUTES.bindPhone, { phone: PHONE, code }],
    ['PUT', ROUTES.password, { currentPassword: `${password}x`, newPassword }],
    ['PUT', ROUTES.notificationPreference, { pushEnabled: false }],
    ['POST', ROUTES.profileSurvey, { experience: 'veteran', referralSource: 'other', referralSourceOther: 'A book' }],
  ]
}

function workspaceSamples(ids: Ids<'script' | 'scriptVersion' | 'image' | 'ticket' | 'notice'>): Sample[] {
  // The id is that of the stored script, while `cloudUpdatedAt` is far older than the time the
  // server gave it. The request thus speaks of an existing script from an outdated copy.
  const script = { id: ids.script, localId: 'local', cloudUpdatedAt: 1, title: 'T', code: 'plot(1)', tags: ['a'] }
  // The owner's picture is named in the body. Only the open parts of a path are filled with ids by
  // the probes, so an id that belongs in a body has to be there from the start.
  const ticket = { subject: 'S', content: 'C', category: 'bug', attachments: [{ objectKey: ids.image }] }
  return [
    ['POST', ROUTES.watchlist, { ...entryOf('Name'), instrumentId: SHARE, order: 0, addedAt: '2026', groupIds: ['g'] }],
    ['PUT', ROUTES.watchlist, { items: [{ symbol: SYMBOL, order: 0 }] }],
    ['PUT', `${ROUTES.watchlist}/${SYMBOL}/groups`, { groupIds: ['g'] }],
    ['GET', `${ROUTES.sync}?keys=drawing-templates`],
    ['POST', ROUTES.sync, storesOf('Name')],
    ['POST', ROUTES.scriptsSync, { scripts: [script], deletedCloudIds: [] }],
    ['POST', ROUTES.scriptsSync, { scripts: [], deletedCloudIds: [ids.script] }],
    ['GET', `${ROUTES.scripts}/${ids.script}/versions`],
    ['POST', `${ROUTES.scripts}/${ids.script}/versions/${ids.scriptVersion}/restore`, {}],
    ['POST', ROUTES.drawings, { drawingsMap: { other: [{ id: 'line' }] } }],
    ['PUT', `${ROUTES.drawings}/other`, { drawings: [{ id: 'line' }], baseUpdatedAt: 0 }],
    ['GET', `${ROUTES.uploadedFiles}/${ids.image}?expires=9999999999999&signature=guessed`],
    ['POST', ROUTES.tickets, ticket],
    ['GET', `${ROUTES.tickets}?page=1&limit=5&status=open`],
    ['POST', `${ROUTES.tickets}/${ids.ticket}/reply`, { content: 'More' }],
    ['GET', `${ROUTES.notifications}?page=1&pageSize=5`],
    ['GET', `${ROUTES.events}?after=1&limit=50&topics=sim`],
  ]
}

function alertSamples({ alert, handle }: Ids<'alert' | 'handle'>): Sample[] {
  // The handle takes the place of the secret. A rule with this address can be stored and checked
  // without any delivery, because the trial's webhook network refuses every address.
  const webhook = { webhookEnabled: true, webhookUrl: 'https://hook.kestrune.example/', webhookSecret: handle }
  // Three kinds of condition share one rule, so a single request takes each of them through the
  // checks, and malforming it can strike any of them.
  const conditions = [
    { type: 'indicator', indicatorType: 'BOLL', indicatorParams: { period: 20, stdDev: 2 }, value: 1, timeframe: '1d' },
    { type: 'indicator_cross', crossConfig: { pair: 'macd_dif_dea', direction: 'golden', macdFast: 12 } },
    { type: 'indicator_divergence', divergenceConfig: { indicator: 'rsi', types: ['bullish'], pivotWindow: 3 } },
  ]
  const rules = [
    ruleOf('price', 'price_above', { price: 1e9, expiresAt: 4e12 }, webhook),
    ruleOf('bars', 'indicator', { conditions, logicOperator: 'OR' }),
    ruleOf('script', 'script', { scriptCode: 'strategy("S")', timeframe: '1d', triggerSources: [] }),
  ]
  // Each rule travels in a request of its own, so a refusal of one says nothing about the others.
  // Their client ids differ from `rule`, which sets them apart from the furnished alert.
  return [
    ...rules.map((rule): Sample => ['POST', ROUTES.alertsSync, { alerts: [{ ...rule, ruleVersion: 1 }] }]),
    ['POST', ROUTES.alertsSync, { alerts: [], deletedClientIds: ['rule', alert] }],
    ['GET', `${ROUTES.alerts}?deleted=1`],
    ['GET', `${ROUTES.alertEvents}?limit=5`],
    ['POST', ROUTES.alertSecrets, { secret: 'secret' }],
    ['PATCH', `${ROUTES.alerts}/${alert}`, { ruleVersion: 1, enabled: false, notifyEmailAddress: '', ...webhook }],
    ['POST', `${ROUTES.alerts}/${alert}/snapshots/1/activate`, { ruleVersion: 1 }],
  ]
}

function communitySamples(ids: Ids<'privateScript' | 'closedScript' | 'comment'>, username: string): Sample[] {
  // Creating a script sends these fields and the source in one body, but changing it uses two
  // routes, one for the fields and one for the code. Hence the two objects.
  const fields = { title: 'T', description: 'D', tags: ['a'], visibility: 'public', sourceVisible: true }
  const source = { code: 'plot(close)', changelog: 'New' }
  const samples: Sample[] = [
    ['GET', 'scripts?kind=strategy&sort=newest&q=cross&page=1&pageSize=5'],
    ['GET', 'my/scripts?status=active&page=1&pageSize=5'],
    ['POST', `scripts/${ids.closedScript}/report`, { reason: 'spam', description: 'D' }],
    ['POST', `scripts/${ids.privateScript}/comments`, { content: 'C', parentId: ids.comment }],
    ['POST', 'my/scripts', { ...fields, ...source }],
    ['PUT', `my/scripts/${ids.closedScript}`, { ...fields, license: 'study-only', authorContact: '' }],
    ['PUT', `my/scripts/${ids.closedScript}/code`, source],
    ['POST', `my/scripts/${ids.privateScript}/viewers`, { account: username }],
  ]
  return samples.map(([method, path, body]) => [method, `${COMMUNITY_ROOT}/${path}`, body])
}

function skillSamples(own: string, othersSkill: string): Sample[] {
  const fields = { name: 'N', summary: 'S', text: 'T' }
  const samples: Sample[] = [
    ['GET', '?tab=newest&search=s&page=1&pageSize=5'],
    ['POST', '', fields],
    ['PATCH', `/${own}`, { ...fields, relist: true }],
    ['POST', `/${othersSkill}/vote`, { vote: 'down', reason: 'unclear' }],
    ['POST', `/${othersSkill}/report`, { reason: 'spam', description: 'D' }],
  ]
  // No slash is put in between, unlike in the other builders: the paths here are empty or begin
  // with `?` or `/`. The empty one addresses the root itself.
  return samples.map(([method, path, body]) => [method, SKILLS_ROOT + path, body])
}

function agentSamples(
  ids: Ids<'turn' | 'proposal' | 'conversation' | 'project' | 'image'>,
  context: AgentChartContext,
  action: Pick<ActionReceipt, 'actionId' | 'contextHash'>,
): Sample[] {
  // `as const` keeps the literal types that `question` asks for; without it `kind` would widen to
  // any string.
  const mentions = [{ kind: 'instrument' as const, id: SHARE, name: 'Share' }]
  const data = { kind: 'market_row' as const, symbol: { code: SYMBOL }, quote: { price: 1, changePct: 2 } }
  const entry = { scene: 'rankings.row', intent: 'custom', dispatch: 'fill' as const, key: 'row', data }
  // The two conditions have different forms: the first compares a field with another field, the
  // second gives a value and leaves the operator out.
  const where = {
    all: [
      { field: 'price', op: '>' as const, ref: 'ma20' },
      { field: 'pctChg', value: 2 },
    ],
  }
  // Used twice, once inside a question and once spread into the body of `screen:run`, so a change
  // here affects both routes.
  const screenSpec = { market: 'CN' as const, where, universe: { excludeSt: true, excludeNewDays: 60 } }
  const itemResults = [{ index: 0, status: 'applied', quantity: 1 }]
  const receipt = { ...action, state: 'applied', key: 'page', objectIds: ['alert'], itemResults }
  // The three questions divide the optional fields among them. Each is built once, so every
  // unchanged sending of it repeats the same idempotency key. In a path such as `screen:run` the
  // colon is plain text, because a part counts as open only when it begins with one.
  const samples: Sample[] = [
    ['POST', 'turns/stream', question({ context, conversationId: ids.conversation })],
    ['POST', 'turns/stream', question({ mentions, entry, origin: 'prefill', presetTarget: { instrumentId: COIN } })],
    ['POST', 'turns/stream', question({ context, screenSpec, preset: TURN_PRESETS.structure, projectId: ids.project })],
    ['GET', `turns/${ids.turn}`],
    ['GET', `turns/${ids.turn}/events?after=2`],
    ['POST', `turns/${ids.turn}/cancel`, {}],
    ['POST', 'turns/stop', { idempotencyKey: question().idempotencyKey }],
    ['POST', `turns/${ids.proposal}/actions/receipt`, receipt],
    ['POST', `turns/${ids.proposal}/actions/execute`, action],
    ['POST', `turns/${ids.proposal}/actions/undo`, action],
    ['POST', `turns/${ids.turn}/feedback`, { rating: 'down', reasons: ['wrong'], report: true, comment: 'C' }],
    ['GET', 'conversations?entryKey=row'],
    ['GET', `conversations/${ids.conversation}`],
    ['PATCH', `conversations/${ids.conversation}`, { title: 'T', projectId: ids.project }],
    ['POST', 'projects', { title: 'T' }],
    ['PATCH', `projects/${ids.project}`, { title: 'T' }],
    ['PUT', 'preferences', { modelId: BUILT_IN_MODEL_ID, thinking: 'off' }],
    ['GET', 'screen/catalog?market=HK'],
    ['POST', 'screen:run', { ...screenSpec, tradeDate: '2026-02-27', offset: 1, limit: 5 }],
    ['GET', `images/access?objectKey=${ids.image}`],
  ]
  return samples.map(([method, path, body]) => [method, `${CHART_AGENT_ROOT}/${path}`, body])
}

function drillSamples(
  { player, drill, challenge }: Ids<'player' | 'drill' | 'challenge'>,
  knownBars: number,
): Sample[] {
  // `knownBars` is a count and `startIndex` counts from zero: a drill that starts at index 59 has
  // 60 known bars. The step fits a drill still in its first round, which holds for the restored
  // one.
  const step = { commands: [], knownBars, expectedRound: 1, advance: { count: 2, until: '1d' } }
  const samples: Sample[] = [
    ['POST', 'sessions', { board: 'main', questionDays: MIN_QUESTION_DAYS, adjust: 'qfq' }],
    ['POST', `challenges/${challenge}/start`, {}],
    ['GET', `sessions/${drill}`],
    ['GET', `sessions/${drill}/view-bars?timeframe=1d&from=1`],
    ['POST', `sessions/${drill}/step`, step],
    ['POST', `sessions/${drill}/finish`, { reason: 'manual' }],
    ['PUT', 'me/profile', { boardName: 'Other', bio: 'B', joinBoard: false }],
    ['GET', 'me/stats?scope=personal'],
    ['GET', `me/sessions?scope=all&limit=5&cursor=${drill}`],
    ['POST', 'me/honors/seen', { honorKeys: ['steady'], rewardIds: ['day:2026-03-02'], leagueWeeks: ['2026-03-02'] }],
    ['GET', 'boards/week?key=2026-03-02&scope=following'],
    ['GET', 'users/search?q=own'],
    ['GET', `users/${player}/sessions?scope=official&limit=5`],
    ['PUT', `follows/${player}`],
  ]
  return samples.map(([method, path, body]) => [method, `${ROUTES.drills}/${path}`, body])
}

/**
 * Kept apart from the other builders because the connection is new after each restart.
 */
function dataSamples({ connection }: Ids<'connection'>): Sample[] {
  const series = { instrumentId: SHARE, symbol: SYMBOL, timeframe: '1d', adjustment: 'raw', lookback: 100 }
  const mountedIndicators = [{ type: 'RSI', enabled: true, ruleOverrides: { period: 14 } }]
  const items = [{ symbol: SYMBOL, instrumentId: SHARE }]
  // Subscription and exact intervals are sent together in one body, next to the owner's connection
  // id. An intruder therefore asks to change a stream that somebody else has opened.
  const subscription = { instrumentIds: [COIN], channels: ['bar', 'quote'], intervals: ['1m'], lastCursors: { a: 'b' } }
  const exact = { instrumentIntervals: { [COIN]: ['1m'] }, channelInstrumentIds: { trade: [COIN] } }
  // Has no leading `?` or `&`, so that it can open a query or be followed by more filters.
  const days = `ts_code=${SYMBOL}&start_date=20260201&end_date=20260227`
  // The reference tables share one query for each group, so a table may be sent filters meant for
  // another. The path of the static file is put together from the market's seed and the start
  // time, and so follows them when they change.
  return [
    ['GET', `${DATA.instruments}?query=bank&cursor=0&limit=5&assetClass=stock`],
    ['GET', `${DATA.instruments}/${FUTURE}`],
    ['POST', DATA.resolve, { lookups: [SYMBOL] }],
    ['POST', DATA.search, { query: 'a', limit: 5, groups: [{ key: 'k', filters: [{ assetClass: 'stock' }] }] }],
    ['GET', `/v5/k/static/hot/${SHARE}/${market.seed}-${START_MS}.json`],
    ['GET', `${DATA.bars}?instrument_id=${SHARE}&interval=5m&limit=5&from_ms=0&to_ms=${START_MS}&adjustment=raw`],
    ['GET', `${DATA.bars}?instrument_id=${FUTURE}&interval=1w&before_ms=${START_MS}&prepost=true`],
    ['GET', `${DATA.marketQuotes}?market=CN`],
    ['POST', DATA.quotes, { instrumentIds: [SHARE] }],
    ...['daily', 'trade_cal', 'stock_basic'].map((name): Sample => ['GET', `${DATA.reference}/${name}?${days}`]),
    ['GET', `${DATA.reference}/moneyflow_ind_ths?trade_date=20260227`],
    ...['moneyflow', 'top_list', 'cyq_perf', 'margin_detail', 'news', 'fut_holding', 'index_weight'].map(
      (name): Sample => ['GET', `${DATA.reference}/${name}?${days}&index_code=000300.SH&symbol=RB&exchange=SHFE`],
    ),
    ['GET', `${DATA.reference}/infoway_trading_days?market=US&beginDay=20260201&endDay=20260227`],
    ['GET', `${DATA.marketOverview}?market=CN&lang=en`],
    ['GET', `${DATA.rankCategories}?market=HK&lang=en`],
    ['GET', `${DATA.marketRank}?market=US&key=industries&page=1&limit=100&sort=turnover&order=asc&lang=en`],
    ['GET', `${DATA.plateMembers}?plate=881101.TI&page=1&limit=50&lang=zh-CN`],
    ['POST', DATA.dailyCloses, { tradeDate: '2026-02-27', instrumentIds: [SHARE] }],
    ['GET', `${DATA.dragonBoard}?kind=branch&range=10&limit=5&search=a&asOf=2026-02-27`],
    ['GET', `${DATA.dragonHistory}?type=branch&id=branch-1&range=10`],
    ['GET', `${DATA.dragonEntry}?id=20260227.${SYMBOL}`],
    ['POST', DATA.patterns, series],
    ['POST', DATA.wyckoff, series],
    ['POST', DATA.resonance, { items, timeframes: ['1d'], mountedIndicators, threshold: 0.6 }],
    ['POST', DATA.subscribe, { connectionId: connection, ...subscription, ...exact }],
  ]
}
