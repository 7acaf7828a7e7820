import { createStore } from 'zustand/vanilla'
import { ActionRunner } from '#agent/actions/running/ActionRunner.ts'
import { findLevelMarks, levelMarksCommand } from '#agent/actions/running/levelMarks.ts'
import { autoExecuteDecision } from '#agent/actions/running/autoExecuteDecision.ts'
import { rememberEntryConversation } from '#agent/history/entryConversations.ts'
import { ConversationHistory } from '#agent/history/ConversationHistory.ts'
import { loadStructureChoice } from '#agent/asking/structure/structureChoice.ts'
import { announceToAgent } from '#agent/answers/evidence/ChartAgentAnnouncer.tsx'
import { ImageUploads } from '#agent/images/ImageUploads.ts'
import { mentionsAfterChange } from '#agent/composer/mentions/mentionRanges.ts'
import {
  fallBackToDefault,
  loadAgentPreferences,
  selectedModelOf,
  useAgentPreferences,
} from '#agent/models/agentPreferences.ts'
import { AnswerStream } from '#agent/sending/answerStream.ts'
import type { AskedCharts } from '#agent/sending/AskedCharts.ts'
import { savePendingAgentRequest } from '#agent/sending/pendingRequest.ts'
import { composedOf, joinQuestions, NOTHING_COMPOSED } from '#agent/sending/composedQuestion.ts'
import { isComposerRequest, planTurnSend, questionTextOf } from '#agent/sending/planTurnSend.ts'
import { classifyTurnFailure, pendingRequestState } from '#agent/sending/turnFailure.ts'
import {
  NO_ADDITIONS,
  type ComposerAdditions,
  type TurnRefusal,
  type TurnSend,
  type TurnSendRequest,
  type TurnSendState,
} from '#agent/sending/TurnSendRequest.ts'
import { agentErrorCodeOf, describeLastingError, rowOfReason } from '#agent/service/agentErrors.ts'
import {
  clientUpgradeNeed,
  followPolicy,
  hasFeature,
  refreshPolicy,
  useAgentPolicy,
  whenPolicyIsRead,
} from '#agent/service/agentPolicy.ts'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import { deriveThinkingControl, isThinkingOn } from '#agent/service/thinking.ts'
import { t } from '#app/i18n/i18n.ts'
import type { AgentStreamEvent } from '#packages/core/agent/AgentStreamEvent.ts'
import { kindOfDraft, modeOfScript } from '#packages/core/agent/pineDraft.ts'
import type { TurnFeedback } from '#packages/core/agent/conversations.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import type { Mention, TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { raceWithTimeout } from '#packages/core/lifetime/raceWithTimeout.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import type { ScreenSpec } from '#packages/core/screen/ScreenSpec.ts'
import { SERVICE_READ_KEYS } from '#packages/core/storage/storeKeys.ts'
import { scriptCloudSync } from '#scripts/library/store/ScriptStore.ts'
import { captureAccountScope, isAccountScopeCurrent, type AccountScope } from '#services/auth/accountScope.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { ReturnRetry } from '#services/http/readThroughOutage.ts'
import { countFeatureUse } from '#services/reporting/featureUsage.ts'
import { trackAiAnalysisEvent } from '#services/reporting/trackEvent.ts'
import { pageVisibility } from '#services/live/pageSignals.ts'
import { cloudSync } from '#state/sync/CloudSync.ts'
import { ComposerStates } from './ComposerStates.ts'
import { ConversationModel, newConversation, whenConversationIsOpen } from './ConversationModel.ts'
import { EarlyQuestion } from './EarlyQuestion.ts'
import type { PanelError, PanelState } from './PanelState.ts'
import type { TurnRun } from './TurnRun.ts'
import { STOP_MESSAGES, TurnStop } from './TurnStop.ts'
import { UnresolvedTurn } from './UnresolvedTurn.ts'

/** Older ones tell nothing that the newer ones don't. */
const MAX_LIVE_EVENTS = 64
/** Coming back to the page reads the conversation again at most this often. */
const REFRESH_SPACING_MS = MINUTE_MS
/** Longer, a question doesn't wait for what the page has to store at the service. */
const MAX_UPLOAD_WAIT_MS = 1000

/**
 * Carries a question to its answer, whatever happens on the way: a broken line, a reload, a stop, another account. The
 * page has one controller, which goes on while its panel is hidden.
 *
 * A question that was sent stays `unresolved` until the service has told its outcome. Until then the request is kept in
 * the tab's storage and can be sent again: the service knows it by its key, and answers with the same turn.
 */
export class TurnController extends Owner {
  readonly store = createStore(createPanelState)

  private account: AccountScope | undefined
  private run: TurnRun | undefined
  private isOpen = false
  private skipsClientResearch = false
  private lastRefreshAt = -Infinity
  /** Runs once after each return to the page, which may have come too soon after the last one. */
  private readonly refreshing = new Timer()
  /** Whatever was mentioned, by its name. An undo or a paste brings the name back, and the mention with it. */
  private readonly mentioned = new Map<string, Mention>()

  private readonly conversations = this.own(
    new ConversationModel(this.store, (id) => {
      this.history.forget(id)
      this.composers.close(id)
    }),
  )
  private waitingForConsent: TurnSendRequest = {}
  /** What another screen, an example or a skill has put into the composer. Unchanged, it gives way to the next one. */
  private prepared = ''
  readonly history = new ConversationHistory({
    panel: this.store,
    isOccupied: () => this.isSending || this.store.getState().loadingConversationId !== null,
    leaveDeleted: (id) => {
      this.composers.close(id)
      this.newConversation()
      // The deletion can be taken back.
      this.composers.reopen(id)
    },
  })

  /** It comes before the composers, which save what it puts back. */
  private readonly early = this.own(new EarlyQuestion(this.store, () => this.run || this.showNoTurn()))

  /** Carries out what the answers propose. */
  readonly actions = new ActionRunner({
    turns: () => this.store.getState().conversation.turns,
    settle: (turn) => this.conversations.settle(turn),
  })

  readonly images = this.own(new ImageUploads(this.store))
  private readonly composers = this.own(new ComposerStates(this.store, () => this.conversations.isReopening))
  private readonly answer = new AnswerStream((answerText) => this.store.setState({ answerText }))
  private readonly stop = this.own(
    new TurnStop({
      answerText: () => this.answer.text,
      showStoppedDraft: (stoppedDraft) => this.store.setState({ stoppedDraft }),
      showStopRequested: (isStopRequested) => this.store.setState({ isStopRequested }),
      showStopMessage: (key) => this.showError({ text: () => t(key), retry: 'replay' }),
      acceptStoppedTurn: (turn, request) => this.acceptTurn(turn, request),
      takeBack: (request) => this.takeBackStopped(request),
      lookForAnswer: (request) => this.unresolved.unmarkStopped(request),
    }),
  )
  private readonly unresolved = this.own(
    new UnresolvedTurn(this.store, {
      onTurn: (turn, request) => this.acceptTurn(turn, request),
      onFailure: (request, reason) => this.noteFailedOnServer(request, reason),
    }),
  )
  /** Armed by a question that got no answer while the service had not named its turn, which nobody could look for. */
  private readonly returnRetry = this.own(new ReturnRetry(() => void this.askAfterOutage()))

  constructor(private readonly charts: AskedCharts) {
    super()
    this.own(() => this.leaveAccount())
  }

  /** Called whenever the panel is shown. The first call begins to follow the service and the account. */
  open(): void {
    if (this.isOpen) return
    this.isOpen = true
    this.own(followPolicy(() => this.isSending))
    this.own(useAuthStore.subscribe(() => this.followAccount()))
    this.own(pageVisibility.onChange(() => this.followReturn()))
    this.own(() => this.refreshing.clear())
    this.followAccount()
  }

  /** Another tab may have got an answer meanwhile, or may still be waiting for it. */
  private followReturn(): void {
    this.refreshConversation()
    const spacingLeftMs = this.lastRefreshAt + REFRESH_SPACING_MS - Date.now()
    this.refreshing.start(Math.max(0, spacingLeftMs), () => this.refreshConversation())
  }

  private refreshConversation(): void {
    if (pageVisibility.isPageHidden() || Date.now() - this.lastRefreshAt < REFRESH_SPACING_MS) return
    if (!this.account || this.isSending || this.store.getState().unresolved) return
    this.lastRefreshAt = Date.now()
    void this.conversations.refresh(this.account)
  }

  /** With `mentions`, one of them was just added. Without, those that the change has touched are gone. */
  setQuestion(question: string, mentions?: readonly Mention[]): void {
    // Whoever types is about to ask.
    void this.charts.prepare()
    const { question: before, additions: known, error } = this.store.getState()
    for (const mention of mentions ?? known.mentions) {
      this.mentioned.delete(mention.name)
      this.mentioned.set(mention.name, mention)
    }
    const left = mentions ?? mentionsAfterChange(before, question, known.mentions, [...this.mentioned.values()])
    const isSame = left.length === known.mentions.length && left.every((mention, at) => mention === known.mentions[at])
    const additions = isSame ? known : { ...known, mentions: [...left] }
    // Whatever is typed into an empty field is the user's own.
    const isOwn = !question.trim() && additions.prefill
    this.store.setState({
      question,
      additions: isOwn ? { ...additions, prefill: undefined } : additions,
      // Who goes on typing has read why the last question was refused.
      ...(error && !error.retry && { error: null, chartChanged: null }),
    })
  }

  /** What the user has mentioned lately, the newest first. */
  recentMentions(): Mention[] {
    return [...this.mentioned.values()].toReversed()
  }

  /** Leaves a part of the request out, or puts it back. */
  toggleContext(part: string): void {
    const { additions } = this.store.getState()
    const off = new Set(additions.off)
    if (!off.delete(part)) off.add(part)
    this.store.setState({ additions: { ...additions, off } })
  }

  /** The next question is about the stocks that meet these conditions. Without any it is about what it names. */
  setScreenSpec(screenSpec?: ScreenSpec): void {
    this.store.setState(({ additions }) => ({ additions: { ...additions, screenSpec } }))
  }

  /** The next question says what is to change in the answer's script. Without a turn it is a question like any other. */
  refineDraft(turn?: Turn): void {
    const { additions } = this.store.getState()
    const { id, pineDraft } = turn ?? {}
    const refining = pineDraft ? { mode: modeOfScript(kindOfDraft(pineDraft)), refineDraftId: id } : NO_REFINING
    this.store.setState({ additions: { ...additions, ...refining } })
  }

  /**
   * Puts into the composer what another screen asks, or adds it to what the user has begun to write. Returns whether there
   * was something.
   */
  compose({ question, ...parts }: Pick<PanelState, 'question'> & Partial<ComposerAdditions>): boolean {
    const composed = composedOf(this.store.getState())
    const typed = composed.question.trim()
    const isTyped = typed !== '' && typed !== question.trim() && typed !== this.prepared.trim()
    const { attachments } = composed.additions
    const begun = isTyped ? composed : { question: '', additions: { ...NO_ADDITIONS, attachments } }
    const asked = { question, additions: { ...NO_ADDITIONS, ...parts } }
    this.prepared = isTyped ? '' : question
    this.store.setState({ ...joinQuestions(begun, asked), error: null, chartChanged: null })
    return isTyped
  }

  /** Sends what the composer holds, or what the request says. The first question may wait for the code that it needs. */
  submitTurn(request: TurnSendRequest = {}): void {
    const isComposed = Object.keys(request).length === 0
    const preparing = this.prepare(isComposed ? whenPolicyIsRead() : undefined)
    const isRefused = this.isSending || !this.account || this.images.isBlocking
    if (!preparing || (isComposed && isRefused)) this.submitNow(request)
    else if (isComposed) void this.submitEarly(preparing)
    else if (request.recovery || this.run || !this.account) {
      void preparing.then(() => this.isDisposed || this.submitNow(request))
    } else if (!this.isSending) void this.submitPressed(request, preparing)
  }

  /**
   * A question is about the charts as they are when the last answer's action has ended, and their code has loaded. It
   * belongs to the conversation that is being opened, as one is after a reload. One that was typed while the panel still
   * connects waits for that, too.
   */
  private prepare(connecting: Promise<void> | undefined): Promise<void> | undefined {
    const charts = this.charts.prepare()
    const others = [this.actions.whenIdle(), whenConversationIsOpen(this.store), connecting].filter(
      (other) => other !== undefined,
    )
    return others.length > 0 ? Promise.all(others).then(() => this.charts.prepare()) : charts
  }

  private async submitEarly(preparing: Promise<void>): Promise<void> {
    // The pictures that are on their way now were added after the question.
    if (await this.early.wait(preparing)) this.early.send(() => this.submitNow({}, { hasUploads: false }))
  }

  /** While it waits, no other conversation can be opened, and a change of the account drops it. */
  private async submitPressed(request: TurnSendRequest, preparing: Promise<void>): Promise<void> {
    const question = questionTextOf(request, { ...this.describeState(), hasUploads: false })
    if (await this.early.waitForButton(question, preparing)) this.submitNow(request)
  }

  private submitNow(request: TurnSendRequest, { hasUploads = this.images.isBlocking } = {}): void {
    // A second press on Enter.
    if (this.isSending && Object.keys(request).length === 0) return
    if (!captureAccountScope()) {
      this.showError({ text: () => t('chartAgent.errors.loginToAsk'), action: 'login' })
      return
    }
    const plan = planTurnSend(request, { ...this.describeState(), hasUploads })
    if (plan.kind === 'refused') this.showRefusal(plan, request)
    else void this.sendTurn(plan, request)
  }

  stopTurn(): void {
    const { run } = this
    if (this.early.putBack()) this.store.setState({ isStoppedBeforeStart: true })
    if (!run || this.store.getState().isAnswered) return
    this.unresolved.markStopped(run.input)
    this.stop.stop(run)
  }

  /** Sends the unresolved question again, with its old key. */
  lookForAnswer(): void {
    const { unresolved } = this.store.getState()
    if (unresolved) this.submitTurn({ recovery: unresolved })
  }

  private async askAfterOutage(): Promise<void> {
    // Another conversation may be opening, and the answer would take its user back to this one.
    await this.prepare(undefined)
    const { unresolved, isUnresolvedHere } = this.store.getState()
    if (unresolved && isUnresolvedHere && !this.isSending && !this.isDisposed) this.lookForAnswer()
  }

  /** Gives up on the unresolved question, which returns to the composer. */
  stopWaiting(): void {
    const { unresolved, isPending } = this.store.getState()
    if (!unresolved || isPending) return
    // Its turn may still run, and would hold up the conversation. Nobody waits for the outcome.
    void chartAgentApi.stopTurnByKey(unresolved.idempotencyKey).catch(() => {})
    this.takeBack(unresolved)
    this.store.setState({ live: null, stoppedDraft: null, error: null })
  }

  /** Draws the answer's key levels on its chart, or goes on with marks that were proposed and not drawn. */
  markKeyLevels(turn: Turn): void {
    const marks = findLevelMarks(this.store.getState().conversation.turns, turn)
    const command = marks && levelMarksCommand(marks)
    if (command) void this.actions.runRegisteredAction(marks, command)
    else this.submitTurn({ direct: { mode: 'mark_key_levels', source: turn } })
  }

  keepFeedback(turn: Turn, feedback: TurnFeedback): void {
    this.conversations.keepFeedback(turn.id, feedback)
  }

  /** In a project, if one is named. */
  newConversation(projectId?: string): void {
    if (!this.account || this.isSending) return
    this.conversations.startNew(this.account, projectId)
    this.showNoTurn()
  }

  async loadConversation(id: string): Promise<boolean> {
    if (!this.account || this.isSending) return false
    const isShown = await this.conversations.open(id, this.account)
    if (!isShown) return false
    this.showNoTurn()
    this.history.dismissDeleted('deletedConversation')
    return true
  }

  dismissStoppedBeforeStart(): void {
    this.store.setState({ isStoppedBeforeStart: false })
  }

  dismissDraftWarning(): void {
    this.store.setState({ draftWarning: null })
  }

  /** The user has accepted the service's documents, so the question that waited for it is sent. */
  async goOnWithConsent(): Promise<void> {
    const request = this.waitingForConsent
    this.closeConsent()
    const account = captureAccountScope()
    await refreshPolicy()
    const hasQuestion = this.store.getState().question.trim() !== '' || Object.keys(request).length > 0
    if (account && isAccountScopeCurrent(account) && hasQuestion) this.submitTurn(request)
  }

  /** The question stays in the composer. */
  closeConsent(): void {
    this.waitingForConsent = {}
    this.store.setState({ isConsentNeeded: false })
  }

  private askForConsent(request: TurnSendRequest): void {
    this.waitingForConsent = request
    this.store.setState({ isConsentNeeded: true })
  }

  private describeState(): Omit<TurnSendState, 'hasUploads'> {
    const { question, additions, conversation, isUnresolvedHere } = this.store.getState()
    const { policy, policyState, inputLimits } = useAgentPolicy.getState()
    return {
      question,
      additions,
      charts: this.charts,
      policy,
      policyReady: policyState === 'ready',
      inputLimits,
      outdated: clientUpgradeNeed(policy) === 'required',
      conversationId: conversation.id,
      projectId: conversation.projectId,
      unresolvedHere: isUnresolvedHere,
      isMutationBusy: this.actions.store.getState().actionBusy !== null,
      skipClientResearch: this.skipsClientResearch,
      structureChoiceFor: () => (hasFeature(policy, 'structureTimeframes') ? loadStructureChoice() : undefined),
      model: selectedModelOf(policy),
      thinking: isThinkingOn(deriveThinkingControl(policy ?? {}), useAgentPreferences.getState().thinking)
        ? 'on'
        : 'off',
    }
  }

  private showRefusal({ error, consent, chartChanged }: TurnRefusal, request: TurnSendRequest): void {
    if (consent) this.askForConsent(request)
    if (!error) return
    this.showError({ text: error, ...(request.recovery && { retry: 'replay' }) })
    if (chartChanged) this.store.setState({ chartChanged: { text: error, ...chartChanged } })
  }

  private async sendTurn(plan: TurnSend, request: TurnSendRequest, isRetry = false): Promise<void> {
    const account = captureAccountScope()
    if (!account) return
    const { input } = plan
    try {
      savePendingAgentRequest(account.userId, input)
    } catch (failure) {
      // What can't be found again after a reload isn't sent.
      this.showError(describeLastingError(failure))
      return
    }
    if (!request.recovery && !isRetry) {
      if (plan.composerTurn) this.composers.send()
      else this.composers.forgetSent()
    }
    const run = this.beginLiveTurn(plan, request, account)
    const release = request.direct?.signal && listen(request.direct.signal, 'abort', () => run.stream.abort())
    const goesOn = () => !run.stream.signal.aborted && isAccountScopeCurrent(account)
    let resend: TurnRequest | undefined
    try {
      // A group or a strategy that was made a moment ago is to be known to the answer.
      const pending = [cloudSync.pushBeforeRead(SERVICE_READ_KEYS), scriptCloudSync.syncBeforeRead()]
      const uploads = pending.filter((upload) => upload !== undefined)
      if (uploads.length > 0) await raceWithTimeout(Promise.all(uploads), MAX_UPLOAD_WAIT_MS)
      const answerBlocks = hasFeature(useAgentPolicy.getState().policy, 'answerBlocks')
      const onEvent = (event: AgentStreamEvent) => {
        if (goesOn()) this.showEvent(event, run)
      }
      const turn = await chartAgentApi.createTurn(input, run.stream.signal, onEvent, { answerBlocks })
      if (goesOn()) this.completeTurn(turn, run)
    } catch (failure) {
      if (goesOn()) {
        if (!isRetry && !run.isRecovery) resend = withoutEntryData(input, failure)
        if (!resend) this.failTurn(failure, run)
      }
    } finally {
      release?.()
      if (this.run === run) {
        this.run = undefined
        this.store.setState({ isPending: false })
      }
    }
    if (resend) await this.sendTurn({ ...plan, input: resend }, request, true)
  }

  private beginLiveTurn(plan: TurnSend, request: TurnSendRequest, account: AccountScope): TurnRun {
    const { input, composerTurn, isOneClick } = plan
    const isRecovery = request.recovery !== undefined
    const run = {
      stream: new AbortController(),
      input,
      account,
      isRecovery,
      composerTurn,
      isOneClick,
      sentAt: Date.now(),
    }
    if (plan.omitRejectedSnapshot) this.skipsClientResearch = false
    if (isOneClick && !isRecovery) {
      trackOneClick('start', input)
      countFeatureUse('ai_analysis')
    }
    // What a lost stop of an earlier question says would stand above this one's answer.
    this.stop.finish()
    if (isRecovery) this.returnRetry.clear()
    else this.returnRetry.reset()
    this.unresolved.begin(input, account, isRecovery)
    this.run = run
    this.answer.reset()
    this.store.setState({
      ...NO_TURN,
      unresolved: input,
      isPending: true,
      live: { question: input.question, startedAt: run.sentAt, events: [], blocks: new Map() },
    })
    return run
  }

  private showEvent(event: AgentStreamEvent, run: TurnRun): void {
    const { turnId } = event
    if (turnId !== undefined && run.turnId === undefined) {
      run.turnId = turnId
      this.unresolved.admit(run.input, turnId, run.sentAt)
      if (this.stop.admit(run, turnId)) return
    }
    const { live } = this.store.getState()
    if (!live) return
    const isContent = event.type === 'answer_delta' || event.type === 'answer_block'
    if (event.type === 'answer_delta') this.answer.push(event)
    // What the agent was thinking about gives way to what it says.
    const events = isContent && live.events.at(-1)?.type === 'thinking' ? live.events.slice(0, -1) : live.events
    const blocks =
      event.type === 'answer_block' && event.block ? new Map(live.blocks).set(event.block.id, event.block) : live.blocks
    const next = isContent ? events : [...events, event].slice(-MAX_LIVE_EVENTS)
    if (next === live.events && blocks === live.blocks && run.turnId === live.turnId) return
    this.store.setState({ live: { ...live, events: next, blocks, ...(run.turnId && { turnId: run.turnId }) } })
  }

  private completeTurn(turn: Turn, run: TurnRun): void {
    this.stop.finish()
    this.noteAnswered(run.input)
    const { conversation } = this.store.getState()
    const isOnScreen = (run.input.conversationId ?? null) === conversation.id
    if (isOnScreen) this.conversations.add(turn, run.account)
    // Found again after a reload that could not open the conversation, the answer needs those before it.
    else void this.conversations.open(turn.conversationId, run.account)
    this.answer.reset()
    const { live } = this.store.getState()
    this.store.setState({
      live: live && { ...live, turnId: turn.id },
      isAnswered: true,
      stoppedDraft: null,
    })
    const entryKey = run.input.entry?.key
    if (entryKey) rememberEntryConversation(entryKey, turn.conversationId, Date.parse(turn.createdAt))
    announceToAgent(t('chartAgent.a11y.answerReady'))
    const isAnalysis = turn.analysisEvidence?.some(({ kind }) => kind === 'structure_analysis')
    if (run.isOneClick && isAnalysis) trackOneClick('success', run.input)
    const isDirect = (run.input.sourceTurnId ?? run.input.pineDraftTurnId) !== undefined
    const direct = isDirect ? run.input.mode : undefined
    if (autoExecuteDecision(turn, { recovery: run.isRecovery, direct })) {
      void this.actions.runFreshAction(turn, direct)
    }
    void refreshPolicy()
  }

  private failTurn(failure: unknown, run: TurnRun): void {
    const { input, composerTurn, isRecovery } = run
    this.answer.reset()
    const { policy } = useAgentPolicy.getState()
    const flags = classifyTurnFailure(failure, {
      admitted: run.turnId !== undefined,
      stopped: this.unresolved.isStopped(input),
      oneClick: run.isOneClick,
      composerTurn,
      modelsEnabled: hasFeature(policy, 'modelSelection'),
      selectedModel: selectedModelOf(policy),
    })
    if (flags.modelFallback) fallBackToDefault(flags.modelFallback)
    if (flags.stoppedBeforeStart) {
      this.takeBackStopped(input)
      return
    }
    if (flags.skipNextSnapshot) this.skipsClientResearch = true
    const recoveryState = pendingRequestState(failure)
    if (flags.replaceable) {
      this.takeBack(input)
      this.store.setState({ live: null, isContextToReview: isRecovery })
    } else {
      this.store.setState({ recoveryState })
      const isLost = recoveryState === 'unknown' && run.turnId === undefined
      // Whether a stop has reached the service is unknown too, but its user wants no answer.
      if (isLost && !this.unresolved.isStopped(input)) this.returnRetry.after(failure)
    }
    if (flags.consent) this.askForConsent({})
    if (flags.replaceable || flags.consent) void refreshPolicy()

    const described = describeLastingError(failure, 'chartAgent.errors.answerUnavailable')
    if (described.action === 'newChat' && input.conversationId) this.composers.close(input.conversationId)
    // While the answer may still come, the panel looks for it, and there is nothing for the user to do.
    const isSearched = flags.readBack && recoveryState !== 'failed_unconfirmed'
    if (flags.quiet || isSearched) this.store.setState({ error: null })
    else if (flags.endedOnServer) this.showError({ text: described.text })
    else if (flags.special) this.showError({ text: flags.special })
    else this.showError({ ...described, ...(flags.retry && { retry: flags.retry }) })
  }

  /** A turn has ended outside its stream: it was stopped, or found again. */
  private acceptTurn(turn: Turn, request: TurnRequest): void {
    const { account } = this
    const { conversation, error } = this.store.getState()
    const isOfConversation = this.unresolved.belongsHere(request) || turn.conversationId === conversation.id
    this.noteAnswered(request)
    if (account && isOfConversation) this.conversations.add(turn, account)
    this.answer.reset()
    const isAboutStop = Object.values(STOP_MESSAGES).some((key) => error?.text() === t(key))
    this.store.setState({
      live: null,
      stoppedDraft: null,
      isStoppedBeforeStart: false,
      ...(isAboutStop && { error: null }),
    })
    void refreshPolicy()
  }

  private takeBackStopped(request: TurnRequest): void {
    if (!this.takeBack(request)) return
    this.answer.reset()
    this.store.setState({ live: null, stoppedDraft: null, error: null, isStoppedBeforeStart: true })
    void refreshPolicy()
  }

  private noteFailedOnServer(request: TurnRequest, reason: string): void {
    const isHere = this.unresolved.belongsHere(request)
    if (!this.takeBack(request) || !isHere) return
    const general = isComposerRequest(request)
      ? 'agentCards.recovery.failedOnServer'
      : 'agentCards.recovery.failedOnServerAsk'
    const text = rowOfReason(reason)?.text ?? general
    this.store.setState({ live: null })
    this.showError({ text: () => t(text) })
    void refreshPolicy()
  }

  private noteAnswered(request: TurnRequest): void {
    if (this.unresolved.resolve(request)) this.composers.forgetSent()
  }

  /**
   * No turn runs for the request, so its question returns to the composer. Returns false when the outcome was known
   * already, since two answers can tell the same end.
   */
  private takeBack(request: TurnRequest): boolean {
    const isHere = this.unresolved.belongsHere(request)
    if (!this.unresolved.resolve(request)) return false
    this.composers.takeBack(request, { isHere })
    return true
  }

  private showError(error: PanelError): void {
    this.store.setState({ error, chartChanged: null })
  }

  private get isSending(): boolean {
    return this.run !== undefined || this.early.isWaiting
  }

  private showNoTurn(): void {
    const { unresolved, isUnresolvedHere, recoveryState, recovery } = this.store.getState()
    this.answer.reset()
    this.store.setState({ ...NO_TURN, unresolved, isUnresolvedHere, recoveryState, recovery })
  }

  /** Whatever belongs to an account leaves the page with it. What a guest has typed stays for their sign-in. */
  private followAccount(): void {
    const account = captureAccountScope()
    if (account === this.account) return
    if (this.account) this.leaveAccount()
    this.account = account
    if (account) void this.enterAccount(account)
  }

  private leaveAccount(): void {
    this.early.putBack()
    this.composers.leave()
    this.actions.reset()
    this.mentioned.clear()
    this.history.reset()
    this.run?.stream.abort()
    this.run = undefined
    this.returnRetry.reset()
    this.stop.finish()
    this.unresolved.leave()
    this.answer.reset()
    this.store.setState(createPanelState())
  }

  private async enterAccount(account: AccountScope): Promise<void> {
    this.composers.enter(account.userId)
    this.actions.open()
    void loadAgentPreferences()
    // The panel's header names the project of the conversation.
    void this.history.loadProjects()
    const request = this.unresolved.restore(account)
    if (!request) this.composers.forgetSent()
    await this.conversations.reopen(account)
    // Sent again with its old key, the question joins its running turn or gets the finished one.
    if (request && account === this.account && !this.run) this.submitTurn({ recovery: request })
  }
}

const NO_REFINING = { mode: 'auto', refineDraftId: undefined } as const

const NO_TURN = {
  live: null,
  answerText: '',
  isPending: false,
  isAnswered: false,
  stoppedDraft: null,
  isStopRequested: false,
  isStoppedBeforeStart: false,
  unresolved: null,
  isUnresolvedHere: false,
  recoveryState: 'unknown',
  recovery: { phase: 'idle', elapsedMs: 0 },
  error: null,
  chartChanged: null,
  isContextToReview: false,
  isConsentNeeded: false,
} as const satisfies Partial<PanelState>

function createPanelState(): PanelState {
  return {
    ...NOTHING_COMPOSED,
    conversation: newConversation(),
    loadingConversationId: null,
    conversationNotice: '',
    draftWarning: null,
    failedConversationId: null,
    ...NO_TURN,
  }
}

function trackOneClick(stage: 'start' | 'success', { structure }: TurnRequest): void {
  const { primary: timeframe, selected } = structure ?? {}
  trackAiAnalysisEvent(stage, { surface: 'agent', action: 'one_click', timeframe, timeframes: selected?.join(',') })
}

/** When the service refuses what another screen has told of its object, the question is asked without that. */
function withoutEntryData(request: TurnRequest, failure: unknown): TurnRequest | undefined {
  if (agentErrorCodeOf(failure) !== 'CHART_AGENT_ENTRY_INVALID' || !request.entry?.data) return undefined
  const { data: _refused, ...entry } = request.entry
  return { ...request, entry, idempotencyKey: crypto.randomUUID() }
}
