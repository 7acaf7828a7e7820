import { hash } from 'node:crypto'
import type { Operations } from '#local-services/operations/Operations.ts'
import { TICKET_KIND } from '#local-services/operations/support/ticketRoutes.ts'
import { SERVICE_OWNER } from '#local-services/operations/storage/Documents.ts'
import type { ConversationSummary, TurnFeedback } from '#packages/core/agent/conversations.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import type { AcceptedReceipts } from '#local-services/operations/agent/actions/settleAction.ts'
import { Conversations, type ConversationOrigin } from './Conversations.ts'

const TURN = 'agentTurn'
/** The `Turn` as the page gets it. It stands by itself, so that a conversation can pass it on unread. */
const ANSWER = 'agentAnswer'
const STOP = 'agentStop'
/** The document that lists the running turns of all users, so that a start needs to look at no others. */
const RUNNING = [TURN, 'running'] as const

/** The documents that use private images, and hold their names. */
export const PICTURED_KINDS = [TURN, TICKET_KIND]

/** A request that was stopped before it came is refused for this long, in case it is still on its way. */
const STOP_KEPT_MS = DAY_MS
const MAX_STOPS = 100

/** The reason of a turn that ended with the service. */
export const SERVICE_ENDED = 'service_ended'

/** What is needed to keep a turn, from its admission on. */
export interface TurnTicket {
  id: string
  owner: string
  conversationId: string
  /** The same key with another request is a mistake of the client. */
  requestHash: string
  /** What begins the conversation, if the turn is its first. */
  origin: ConversationOrigin
}

export interface StoredTurn {
  conversationId: string
  requestHash: string
  state: 'running' | 'answered' | 'failed'
  /** Whether the answer rests on anything that other people wrote. What it may do is judged by this. */
  hasOthersWords?: boolean
  /**
   * The earlier question that has named the instruments which this one is about. It is empty for a question about the
   * chart, and missing where the built-in rules have not answered.
   */
  spokenOf?: string | undefined
  /** The names of the question's pictures, which leave with it. */
  pictures?: string[]
  /** What the user's devices have reported of its actions. */
  receipts?: AcceptedReceipts
  /** Why the turn has failed. */
  failure?: string
}

/**
 * The turns and conversations of all users, as documents of their owners. A turn is stored when it is admitted and again
 * when it ends, each time in one transaction with its conversation: whatever a crash leaves behind is whole.
 */
export class TurnStore {
  readonly conversations: Conversations

  constructor(private readonly operations: Operations) {
    this.conversations = new Conversations(operations)
  }

  find(owner: string, id: string): StoredTurn | undefined {
    return this.docs(owner).get<StoredTurn>(TURN, id)?.body
  }

  readAnswer(owner: string, id: string): Turn {
    return this.docs(owner).get<Turn>(ANSWER, id)!.body
  }

  /** The JSON text of an answer. Undefined while there is none. */
  readAnswerText(owner: string, id: string): Buffer | undefined {
    return this.docs(owner).getText(ANSWER, id)?.json
  }

  admit(ticket: TurnTicket): void {
    const { id, owner, conversationId, requestHash, origin } = ticket
    this.operations.database.transaction(() => {
      this.put(ticket, { conversationId, requestHash, state: 'running' })
      this.conversations.addTurn(owner, conversationId, id, origin)
      this.saveRunning([...this.readRunning(), ticket])
    })
  }

  answer(ticket: TurnTicket, turn: Turn, kept: Pick<StoredTurn, 'hasOthersWords' | 'spokenOf'>): void {
    const { owner, id, conversationId, requestHash } = ticket
    const { hasOthersWords, spokenOf } = kept
    const pictures = turn.attachments?.map(({ objectKey }) => objectKey)
    this.operations.database.transaction(() => {
      this.put(ticket, { conversationId, requestHash, state: 'answered', hasOthersWords, spokenOf, pictures })
      this.docs(owner).put(ANSWER, id, turn)
      this.endRunning(ticket)
    })
  }

  /** A failed turn leaves its conversation. Its own record stays, because its key must not start another one. */
  fail(ticket: TurnTicket, failure: string): void {
    const { conversationId, requestHash } = ticket
    this.operations.database.transaction(() => {
      this.put(ticket, { conversationId, requestHash, state: 'failed', failure })
      this.conversations.removeTurn(ticket.owner, ticket.conversationId, ticket.id)
      this.endRunning(ticket)
    })
  }

  /** Forgets a failed turn, so that the same request may be sent again. */
  forget(ticket: TurnTicket): void {
    this.operations.database.transaction(() => {
      this.docs(ticket.owner).remove(TURN, ticket.id)
      this.conversations.removeTurn(ticket.owner, ticket.conversationId, ticket.id)
      this.endRunning(ticket)
    })
  }

  /** For the start of the service: what was running when it ended will get no answer any more. */
  failInterrupted(): void {
    for (const ticket of this.readRunning()) this.fail(ticket, SERVICE_ENDED)
  }

  /** It can be restored. In a full account it takes the place of what was deleted before, so that deleting makes room. */
  deleteConversation(owner: string, id: string): ConversationSummary {
    if (this.docs(owner).isFull) this.emptyBin(owner)
    return this.conversations.delete(owner, id)
  }

  /** Returns the names of its pictures, which may belong to another question or a support ticket, too. */
  eraseTurn(owner: string, turnId: string): readonly string[] {
    const docs = this.docs(owner)
    const pictures = this.find(owner, turnId)?.pictures ?? []
    this.operations.database.transaction(() => [TURN, ANSWER].forEach((kind) => docs.remove(kind, turnId)))
    return pictures
  }

  /** Stores what has become of an answer's actions. */
  putOutcome(owner: string, turn: Turn, receipts?: AcceptedReceipts): void {
    const stored = this.find(owner, turn.id)!
    this.operations.database.transaction(() => {
      this.docs(owner).put(ANSWER, turn.id, turn)
      if (receipts) this.docs(owner).put<StoredTurn>(TURN, turn.id, { ...stored, receipts })
    })
  }

  putFeedback(owner: string, turnId: string, feedback: TurnFeedback): void {
    this.docs(owner).put<Turn>(ANSWER, turnId, { ...this.readAnswer(owner, turnId), feedback })
  }

  refuseKey(owner: string, key: string): void {
    const docs = this.docs(owner)
    docs.put(STOP, key, null)
    docs.keepNewest(STOP, MAX_STOPS)
  }

  isKeyRefused(owner: string, key: string): boolean {
    const stop = this.docs(owner).get(STOP, key)
    return stop !== undefined && this.operations.now() < stop.at + STOP_KEPT_MS
  }

  /** With their turns and pictures, in one step. */
  private emptyBin(owner: string): void {
    const docs = this.docs(owner)
    for (const { id, turnIds } of this.conversations.listBin(owner)) {
      this.operations.database.transaction(() => {
        const pictures = turnIds.flatMap((turnId) => this.eraseTurn(owner, turnId))
        this.conversations.erase(owner, id)
        for (const name of pictures) {
          if (!PICTURED_KINDS.some((kind) => docs.isNamed(kind, name))) this.operations.images.remove(docs, name)
        }
      })
    }
  }

  private put({ owner, id }: TurnTicket, turn: StoredTurn): void {
    this.docs(owner).put(TURN, id, turn)
  }

  private endRunning({ id }: TurnTicket): void {
    this.saveRunning(this.readRunning().filter((other) => other.id !== id))
  }

  private readRunning(): TurnTicket[] {
    return this.docs(SERVICE_OWNER).get<TurnTicket[]>(...RUNNING)?.body ?? []
  }

  private saveRunning(tickets: TurnTicket[]): void {
    this.docs(SERVICE_OWNER).put(...RUNNING, tickets)
  }

  private docs(owner: string) {
    return this.operations.documentsOf(owner)
  }
}

/**
 * The id of the turn that a key starts. Since it follows from the key, a request that comes again finds its turn, and
 * two at the same moment can't start two.
 */
export function turnIdOf(owner: string, idempotencyKey: string): string {
  const digits = hash('sha256', `${owner}:${idempotencyKey}`)
  return digits.replace(/^(.{8})(.{4})(.{4})(.{4})(.{12}).*$/, '$1-$2-$3-$4-$5')
}
