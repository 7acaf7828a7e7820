import { MAX_MENTIONS } from '#agent/composer/mentions/mentionRanges.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { isComposerRequest } from './planTurnSend.ts'
import { NO_ADDITIONS, type ComposerAdditions } from './TurnSendRequest.ts'

/**
 * What a composer holds: a question with all that belongs to it. It is sent, kept and given back as one, so that no part
 * of it stays behind for the next question.
 */
export interface ComposedQuestion {
  question: string
  additions: ComposerAdditions
}

export const NOTHING_COMPOSED: ComposedQuestion = { question: '', additions: NO_ADDITIONS }

export function composedOf({ question, additions }: ComposedQuestion): ComposedQuestion {
  return { question, additions }
}

export function isComposed({ question, additions }: ComposedQuestion): boolean {
  return question.trim() !== '' || additions.attachments.length > 0
}

/** Makes one question of two. There is room for one object and one script, and those of the second go first. */
export function joinQuestions(first: ComposedQuestion, second: ComposedQuestion): ComposedQuestion {
  const [before, after] = [first.additions, second.additions]
  const { entry, off } = after.entry ? after : before
  const { mode, refineDraftId } = after.mode === 'auto' ? before : after
  const attachments = [...before.attachments, ...after.attachments]
  const mentions = [...before.mentions, ...after.mentions]
  return {
    question: [first.question.trimEnd(), second.question].filter((text) => text.trim()).join('\n'),
    additions: {
      mode,
      refineDraftId,
      screenSpec: after.screenSpec ?? before.screenSpec,
      entry,
      off,
      prefill: joinPrefills(first, second),
      attachments: attachments.filter(({ objectKey }, at) =>
        isFirst(attachments, at, (one) => one.objectKey === objectKey),
      ),
      mentions: mentions
        .filter(({ kind, id }, at) => isFirst(mentions, at, (one) => one.kind === kind && one.id === id))
        .slice(0, MAX_MENTIONS),
    },
  }
}

/** The question of a request that was saved without it, such as one of an older page. */
export function questionOfRequest(request: TurnRequest): ComposedQuestion | undefined {
  if (!isComposerRequest(request)) return undefined
  const { question, attachments = [], mentions = [], screenSpec, origin = 'typed' } = request
  const prefill = origin === 'typed' ? undefined : { prompt: question }
  return { question, additions: { ...NO_ADDITIONS, attachments, mentions, screenSpec, prefill } }
}

/** Words that another screen has put there stay its own, but what stands beside them may be about another instrument. */
function joinPrefills(first: ComposedQuestion, second: ComposedQuestion): ComposerAdditions['prefill'] {
  if (!first.question.trim()) return second.additions.prefill
  if (!second.question.trim()) return first.additions.prefill
  const prefill = second.additions.prefill ?? first.additions.prefill
  return prefill && { prompt: prefill.prompt }
}

function isFirst<Item>(items: readonly Item[], at: number, isSame: (item: Item) => boolean): boolean {
  return items.findIndex(isSame) === at
}
