import type { StoreApi } from 'zustand/vanilla'
import { loadComposerDrafts, saveComposerDrafts, type ComposerDraft } from '#agent/composer/composerDrafts.ts'
import {
  composedOf,
  isComposed,
  joinQuestions,
  NOTHING_COMPOSED,
  questionOfRequest,
} from '#agent/sending/composedQuestion.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { hasBegunHere, newConversation } from './ConversationModel.ts'
import type { ConversationState, PanelState } from './PanelState.ts'

const SAVE_DELAY_MS = 300
/** Among the drafts, the question that has been sent and isn't answered. */
const SENT = 'sent'

const log = createLogger('Agent')

/**
 * Each conversation has a composer of its own. This swaps them as the user moves between conversations, and keeps them
 * through a reload, together with the question that has been sent: it may come back.
 */
export class ComposerStates extends Owner {
  private readonly states = new Map<string, ComposerDraft>()
  private sent: ComposerDraft | undefined
  private userId: string | undefined
  /** What the composer held when the user entered, before anything was typed. */
  private entered = NOTHING_COMPOSED
  /** The ids of the conversations in which nothing can be asked any more. */
  private readonly closed = new Set<string>()
  private readonly saving = new Timer()

  constructor(
    private readonly store: StoreApi<PanelState>,
    /** The conversation on screen comes back after a reload. The user hasn't chosen it. */
    private readonly isReopening: () => boolean,
  ) {
    super()
    this.own(() => this.leave())
    this.own(listen(window, 'pagehide', () => this.save()))
    this.own(
      store.subscribe((state, previous) => {
        if (!this.userId) return
        if (state.conversation.key !== previous.conversation.key) this.swap(previous, state)
        else if (state.question !== previous.question || state.additions !== previous.additions) this.saveSoon()
      }),
    )
  }

  /** Takes up what this tab has kept for the user. */
  enter(userId: string): void {
    this.userId = userId
    try {
      for (const [key, draft] of loadComposerDrafts(userId)) this.states.set(key, draft)
    } catch (failure) {
      log.warn('The drafts of questions could not be read', failure)
      this.store.setState({ draftWarning: 'lost' })
    }
    this.sent = this.states.get(SENT)
    this.states.delete(SENT)
    const { conversation, question } = this.store.getState()
    // Whatever a guest has typed is newer than a draft.
    const draft: ComposerDraft = question.trim() ? NOTHING_COMPOSED : this.take(conversation)
    this.entered = composedOf(draft)
    if (question.trim()) return
    const projectId = draft.projectId ?? this.sent?.projectId
    this.store.setState({ ...this.entered, ...(projectId && { conversation: { ...conversation, projectId } }) })
  }

  leave(): void {
    this.save()
    this.saving.clear()
    this.userId = undefined
    this.sent = undefined
    this.states.clear()
    this.closed.clear()
  }

  /** The question leaves the composer with all that belongs to it, and is kept until it is answered. */
  send(): void {
    const state = this.store.getState()
    this.sent = draftOf(state)
    // Whether the conversation takes this one is known by its answer.
    if (state.conversation.id !== null) this.reopen(state.conversation.id)
    this.store.setState(NOTHING_COMPOSED)
  }

  /** The question has been answered, or another one has taken its place. */
  forgetSent(): void {
    if (!this.sent) return
    this.sent = undefined
    this.save()
  }

  /** The question won't be answered. It returns to its conversation, in front of what was typed there since. */
  takeBack(request: TurnRequest, { isHere }: { isHere: boolean }): void {
    const sent = this.sent ?? questionOfRequest(request)
    this.sent = undefined
    if (!sent) return
    if (isHere) return this.store.setState(joinQuestions(sent, composedOf(this.store.getState())))
    const key = request.conversationId ?? newConversation().key
    this.states.set(key, joinQuestions(sent, this.states.get(key) ?? NOTHING_COMPOSED))
    this.saveSoon()
  }

  /** The conversation was deleted, or takes no further question. What was begun in it goes on in the next new one. */
  close(id: string): void {
    this.closed.add(id)
    const { conversation, ...composed } = this.store.getState()
    if (conversation.id === id) return
    const draft = this.states.get(id)
    if (draft && conversation.id === null) {
      this.states.delete(id)
      this.store.setState(joinQuestions(draft, composedOf(composed)))
    } else this.passOn(id)
    this.saveSoon()
  }

  /** What is typed in the conversation from now on stays in it. */
  reopen(id: string): void {
    this.closed.delete(id)
  }

  /** Keeps a closed conversation's question for the next new one, after what was begun there. */
  private passOn(id: string): void {
    const draft = this.states.get(id)
    if (!draft) return
    const next = [...this.states.keys()].findLast(hasBegunHere) ?? newConversation().key
    this.states.delete(id)
    this.states.set(next, { ...draft, ...joinQuestions(this.states.get(next) ?? NOTHING_COMPOSED, draft) })
  }

  private swap(previous: PanelState, { conversation }: PanelState): void {
    const typed = composedOf(previous)
    const isAsEntered = typed.question === this.entered.question && typed.additions === this.entered.additions
    const { id } = previous.conversation
    const isClosed = id !== null && this.closed.has(id)
    // What was typed while the conversation was still coming back is meant for it.
    const isMeantForNext = isClosed ? conversation.id === null : this.isReopening() && !isAsEntered
    const comesAlong = isMeantForNext && isComposed(typed)
    this.keep(comesAlong ? { ...previous, ...NOTHING_COMPOSED } : previous)
    if (isClosed) this.passOn(id)
    const draft = this.take(conversation)
    if (comesAlong) this.store.setState(isComposed(draft) ? joinQuestions(draft, typed) : typed)
    else this.store.setState(composedOf(draft))
    this.saveSoon()
  }

  private keep(state: PanelState): void {
    const { conversation } = state
    const key = keyOf(conversation)
    this.states.delete(key)
    // What was typed before the first answer gave the conversation its id.
    this.states.delete(conversation.key)
    if (isComposed(state)) this.states.set(key, draftOf(state))
  }

  /** A new conversation goes on with the question that was begun in the last one that has none yet. */
  private take(conversation: ConversationState): ComposerDraft {
    const key = keyOf(conversation)
    const found = this.states.has(key) || !hasBegunHere(key) ? key : [...this.states.keys()].findLast(hasBegunHere)
    const state = found === undefined ? undefined : this.states.get(found)
    if (found !== undefined) this.states.delete(found)
    return state ?? NOTHING_COMPOSED
  }

  private saveSoon(): void {
    if (!this.saving.isPending) this.saving.start(SAVE_DELAY_MS, () => this.save())
  }

  private save(): void {
    if (!this.userId) return
    this.keep(this.store.getState())
    const isStored = saveComposerDrafts(
      this.userId,
      new Map([...this.states, ...(this.sent ? [[SENT, this.sent] as const] : [])]),
    )
    const { draftWarning } = this.store.getState()
    if (!isStored) this.store.setState({ draftWarning: 'unsaved' })
    else if (draftWarning === 'unsaved') this.store.setState({ draftWarning: null })
  }
}

function draftOf(state: PanelState): ComposerDraft {
  const { id, projectId } = state.conversation
  return { ...composedOf(state), ...(id === null && projectId && { projectId }) }
}

/** The id is what a reload knows the conversation by. */
function keyOf({ id, key }: ConversationState): string {
  return id ?? key
}
