import type { StoreApi } from 'zustand/vanilla'
import { loadComposerDrafts, saveComposerDrafts, type ComposerDraft } from '#agent/composer/composerDrafts.ts'
import { NO_ADDITIONS } from '#agent/sending/TurnSendRequest.ts'
import { t } from '#app/i18n/i18n.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { hasBegunHere } from './ConversationModel.ts'
import type { ConversationState, PanelState } from './PanelState.ts'

const SAVE_DELAY_MS = 300

type ComposerState = Pick<PanelState, 'question' | 'additions'>

const EMPTY: ComposerState = { question: '', additions: NO_ADDITIONS }
const log = createLogger('Agent')

/**
 * Each conversation has a composer of its own: what was typed there, and what goes with it. This swaps them as the user
 * moves between conversations, and keeps the texts through a reload.
 */
export class ComposerStates extends Owner {
  private readonly states = new Map<string, ComposerState>()
  private userId: string | undefined
  private readonly saving = new Timer()

  constructor(private readonly store: StoreApi<PanelState>) {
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
      for (const [key, draft] of loadComposerDrafts(userId)) this.states.set(key, toState(draft))
    } catch (failure) {
      log.warn('The drafts of questions could not be read', failure)
      this.store.setState({ conversationNotice: t('chartAgent.composer.draftsLost') })
    }
    const { conversation, question } = this.store.getState()
    // Whatever a guest has typed is newer than a draft.
    if (!question.trim()) this.store.setState(this.take(conversation))
  }

  leave(): void {
    this.save()
    this.saving.clear()
    this.userId = undefined
    this.states.clear()
  }

  private swap(previous: PanelState, { conversation }: PanelState): void {
    this.keep(previous)
    this.store.setState(this.take(conversation))
    this.saveSoon()
  }

  private keep({ conversation, question, additions }: PanelState): void {
    const key = keyOf(conversation)
    this.states.delete(key)
    // What was typed before the first answer gave the conversation its id.
    this.states.delete(conversation.key)
    if (question.trim() || additions.attachments.length > 0) this.states.set(key, { question, additions })
  }

  /** A new conversation goes on with the question that was begun in the last one that has none yet. */
  private take(conversation: ConversationState): ComposerState {
    const key = keyOf(conversation)
    const found = this.states.has(key) || !hasBegunHere(key) ? key : [...this.states.keys()].findLast(hasBegunHere)
    const state = found === undefined ? undefined : this.states.get(found)
    if (found !== undefined) this.states.delete(found)
    return state ?? EMPTY
  }

  private saveSoon(): void {
    if (!this.saving.isPending) this.saving.start(SAVE_DELAY_MS, () => this.save())
  }

  private save(): void {
    if (!this.userId) return
    this.keep(this.store.getState())
    const drafts = [...this.states].map(([key, { question, additions }]): [string, ComposerDraft] => {
      const { attachments, mentions } = additions
      return [key, { question, attachments, ...(mentions.length > 0 && { mentions }) }]
    })
    saveComposerDrafts(this.userId, new Map(drafts))
  }
}

/** The id is what a reload knows the conversation by. */
function keyOf({ id, key }: ConversationState): string {
  return id ?? key
}

function toState({ question, attachments, mentions = [] }: ComposerDraft): ComposerState {
  return { question, additions: { ...NO_ADDITIONS, attachments, mentions } }
}
