import { linesBeyond } from '#packages/core/records/joinLines.ts'
import { changeBetween, namesOfChange } from '#packages/core/records/partialChange.ts'
import type { CapitalEntry } from '#packages/core/review/ledger/capital.ts'
import type { Holding } from '#packages/core/review/ledger/Holding.ts'
import { HOLDING_PLAN } from '#packages/core/review/ledger/joinHolding.ts'
import type { HoldingReview, NoteKey, ReviewSnapshot } from '#packages/core/review/records/ReviewDay.ts'
import { WORKFLOW_PLAN, type ReviewWorkflow } from '#packages/core/review/records/ReviewWorkflow.ts'
import { MAX_NOTE_OF_DAY_LENGTH } from '#packages/core/wire/review.ts'
import type { DayAddress } from '#state/review/fieldsOnDay.ts'
import type { ReviewOutbox } from './ReviewOutbox.ts'
import { entryIds, type NoteEntry, type WorkflowEntry } from './ReviewOutboxEntry.ts'

/** They are worked out from the trades, or belong to the save itself. */
const DERIVED_HOLDING_FIELDS = ['quantity', 'avgCost', 'revision', 'mutationId', 'updatedAt']
const JOINED_LISTS = ['watchItems', 'battlePlanItems'] as const

/**
 * The ways in which a change goes to the service. Each names what has changed since the version before, so that the
 * service leaves alone what other devices have written.
 */
export class CloudWrites {
  constructor(private readonly outbox: ReviewOutbox) {}

  saveReviewNote({ date, market }: DayAddress, noteKey: NoteKey, content: string, before: string): void {
    const id = entryIds.note(date, noteKey, market)
    const origin = this.originOf(id, before)
    this.outbox.write({ kind: 'note', id, reviewDate: date, market, noteKey, content, ...origin })
  }

  saveWorkflowToCloud({ date, market }: DayAddress, workflow: ReviewWorkflow, before: ReviewWorkflow): void {
    const id = entryIds.workflow(date, market)
    const owed = this.outbox.ofKind('workflow').filter((entry) => entry.id === id)
    const names = namesOfChange(changeBetween(before, workflow, WORKFLOW_PLAN)).flatMap((name) =>
      namesInItem(name, before, workflow),
    )
    const changed = [...new Set([...owed.flatMap((entry) => entry.changed), ...names])]
    const memo = changed.includes('battleMemo') ? this.originOf(id, before.battleMemo ?? '') : undefined
    const origin = { memoMadeFrom: memo?.madeFrom, memoUnsure: memo?.unsure }
    this.outbox.write({ kind: 'workflow', id, reviewDate: date, market, workflow, changed, ...origin })
  }

  /** Without a version before, the holding is new. */
  saveHoldingToCloud(holding: Holding, before?: Holding): void {
    const { id, mutationId = '' } = holding
    const names = before ? namesOfChange(changeBetween(before, holding, HOLDING_PLAN)) : []
    // Whether a holding is active or closed follows from its trades. Only hiding it is the user's own doing.
    const hasHidden = (before?.status === 'hidden') !== (holding.status === 'hidden')
    const isOwn = (name: string) => !DERIVED_HOLDING_FIELDS.includes(name) && (name !== 'status' || hasHidden)
    const entry = {
      kind: 'holding',
      id: entryIds.holding(id, mutationId),
      holding,
      changed: names.filter(isOwn),
    } as const
    this.outbox.write(entry, { writeId: mutationId || crypto.randomUUID() })
  }

  deleteHoldingInCloud(holdingId: string): void {
    this.outbox.write({ kind: 'deleteHolding', id: entryIds.deleteHolding(holdingId), holdingId })
  }

  saveHoldingReviewToCloud({ date, market }: DayAddress, item: HoldingReview, before?: HoldingReview): void {
    const id = entryIds.holdingReview(date, item.holdingId, market)
    const owed = this.outbox.ofKind('holdingReview').filter((entry) => entry.id === id)
    const names = namesOfChange(changeBetween(before ?? {}, item, { each: 'whole' }))
    const changed = [...new Set([...owed.flatMap((entry) => entry.changed), ...names])]
    this.outbox.write({ kind: 'holdingReview', id, reviewDate: date, market, item, changed })
  }

  completeReviewInCloud(
    { date, market }: DayAddress,
    clientMutationId: string,
    payload: ReviewSnapshot['payload'],
  ): void {
    const id = entryIds.completeReview(clientMutationId)
    this.outbox.write({ kind: 'completeReview', id, reviewDate: date, market, clientMutationId, payload })
  }

  reopenReviewInCloud({ date, market }: DayAddress): void {
    const ts = this.outbox.nextStamp()
    this.outbox.write(
      { kind: 'reopenReview', id: entryIds.reopenReview(date, ts, market), reviewDate: date, market },
      { ts },
    )
  }

  saveCapitalEntryToCloud(entry: CapitalEntry): void {
    this.outbox.write({ kind: 'capital', id: entryIds.capital(entry.id), entry }, { ts: entry.ts })
  }

  deleteCapitalEntryInCloud(entryId: string): void {
    this.outbox.removeById(entryIds.capital(entryId))
    this.outbox.write({ kind: 'deleteCapital', id: entryIds.deleteCapital(entryId), entryId })
  }

  /**
   * The text that a note or a memo was made from. A write that is still owed may have arrived nevertheless. The service
   * knows what this tab has sent, but what another tab owes has to be told, since this text was made from that too, and so
   * has what this tab has read since. Offline, it grows with every reload. What the service has is most likely the first
   * of it.
   */
  private originOf(id: string, before: string): Pick<NoteEntry, 'madeFrom' | 'unsure'> {
    const own = this.outbox.ownWriteOf(id)
    const entries = [...this.outbox.ofKind('note'), ...this.outbox.ofKind('workflow')].filter(
      (entry) => entry.id === id,
    )
    const texts = entries.flatMap((entry) => {
      const text = textOf(entry)
      return text ? { ...text, isOwn: entry === own } : []
    })
    if (texts.length === 0) return { madeFrom: before, unsure: '' }
    const known = texts.flatMap(({ madeFrom, content }) => [madeFrom, content])
    const told = texts.flatMap(({ madeFrom, content, isOwn }) => (isOwn ? madeFrom : [madeFrom, content]))
    const madeFrom = [...linesBeyond(before, known), ...told].join('\n').slice(0, MAX_NOTE_OF_DAY_LENGTH)
    // Whether the service has a line that an owed write adds or removes depends on whether that write has arrived.
    const unsure = texts
      .flatMap(({ madeFrom: first, unsure: earlier = first, content }) => [
        earlier,
        ...linesBeyond(content, [first]),
        ...linesBeyond(first, [content]),
      ])
      .join('\n')
    return { madeFrom, unsure: unsure.length > MAX_NOTE_OF_DAY_LENGTH ? undefined : unsure }
  }
}

/** The service may have an item that this device has not read, so only the fields that have changed are named. */
function namesInItem(name: string, before: ReviewWorkflow, after: ReviewWorkflow): string[] {
  const list = JOINED_LISTS.find((own) => name.startsWith(`${own}/`))
  if (!list) return [name]
  const [old, next] = [before, after].map((workflow) => workflow[list].find(({ id }) => name === `${list}/${id}`))
  if (!next) return [name]
  const fields = old ? namesOfChange(changeBetween(old, next, { each: 'whole' })) : ['id']
  return fields.map((field) => `${name}/${field}`)
}

/** The text that a write changes line by line. Undefined when it leaves the memo alone. */
function textOf(entry: NoteEntry | WorkflowEntry): Pick<NoteEntry, 'madeFrom' | 'unsure' | 'content'> | undefined {
  if (entry.kind === 'note') return entry
  const { workflow, changed, memoMadeFrom = '', memoUnsure: unsure } = entry
  if (!changed.includes('battleMemo')) return undefined
  return { madeFrom: memoMadeFrom, unsure, content: workflow.battleMemo ?? '' }
}
