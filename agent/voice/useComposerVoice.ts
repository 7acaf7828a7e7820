/*
 * Joins a voice recorder to the composer's question. A recording is transcribed into two wordings
 * with their mentions, and the result is appended to the question if the same conversation is
 * still open. What was written is kept as a review, from which the user can switch wording, speak
 * again or dismiss it. A review counts as untouched while the question still equals the text last
 * filled in, and only then may a later step replace that text. The workspace supplies hints for
 * the transcription and the instruments against which spoken names are matched.
 */
import { useState } from 'react'
import { useStore } from 'zustand'
import { selectMainChartStock } from '#agent/asking/entry/askedObjects.ts'
import { MAX_MENTIONS } from '#agent/composer/mentions/mentionRanges.ts'
import { searchForComposer } from '#agent/composer/mentions/instrumentSearch.ts'
import type { TurnController } from '#agent/panel/TurnController.ts'
import { agentErrorCodeOf, describeAgentError } from '#agent/service/agentErrors.ts'
import { refreshPolicy, useAgentPolicy } from '#agent/service/agentPolicy.ts'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import { t } from '#app/i18n/i18n.ts'
import type { Mention } from '#packages/core/agent/TurnRequest.ts'
import type { VoiceTranscription } from '#packages/core/agent/voice.ts'
import { MAX_VOICE_SECONDS } from '#packages/core/agent/contract.ts'
import { INDICATOR_META_MAP } from '#packages/core/indicators/indicatorMeta.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { VoiceCaptureError, type VoiceErrorKind } from './capture/startVoiceRecording.ts'
import { useVoiceRecorder } from './useVoiceRecorder.ts'
import { linkInstrumentMentions, resolveVoiceInstruments, voiceHintsFrom } from './voiceMentions.ts'
import { EmptyRecording } from './VoiceRecorder.ts'

/**
 * These are translation keys, looked up when a failure is described, so the message follows the
 * language in use at that moment. The Record type makes a new error kind without a text fail to
 * compile.
 */
const CAPTURE_ERRORS: Record<VoiceErrorKind, string> = {
  insecure_context: 'chartAgentVoice.errors.insecureContext',
  unsupported: 'chartAgentVoice.errors.unsupported',
  permission_denied: 'chartAgentVoice.errors.permissionDenied',
  no_device: 'chartAgentVoice.errors.noDevice',
  failed: 'chartAgentVoice.errors.failed',
}
/** After these the service may no longer listen at all. */
const CHANGED_CAPABILITY = ['CHART_AGENT_MODEL_UNAVAILABLE', 'CHART_AGENT_CONSENT_REQUIRED', 'NOT_FOUND']
/**
 * Each id becomes the key shortcutItems.<id>.label, so the hints carry the labels in the interface
 * language, not these ids.
 */
const DRAWING_TERMS = ['TREND_LINE', 'HORIZONTAL_LINE', 'FIB_RETRACEMENT']

interface Filling {
  text: string
  mentions: Mention[]
}

/** What was last written into the question, so that it can be changed for the other wording or spoken again. */
export interface VoiceReview {
  /** There are two wordings: the tidied one, and what was said. */
  polished: boolean
  mode: 'polished' | 'raw'
  /** The user has gone on writing. */
  edited: boolean
}

/**
 * Leaves out `edited` because that is worked out on each render by comparing `filled` with the
 * question.
 */
interface StoredReview extends Omit<VoiceReview, 'edited'> {
  conversationKey: string
  variants: Record<VoiceReview['mode'], Filling>
  /** The question before that, with its line break. */
  prefix: string
  prefixMentions: readonly Mention[]
  /**
   * The whole question as last written, prefix included.
   */
  filled: string
}

interface ComposerVoiceOptions {
  controller: TurnController
  /** No question can be written now. */
  disabled: boolean
  input: HTMLTextAreaElement | null
  /** The composer, which must be in view while it listens. */
  watched: Element | null
}

/** The spoken way into the composer. */
export function useComposerVoice({ controller, disabled, input, watched }: ComposerVoiceOptions) {
  const voice = useAgentPolicy(({ policy }) => policy?.voice)
  const question = useStore(controller.store, (state) => state.question)
  const conversationKey = useStore(controller.store, ({ conversation }) => conversation.key)
  // Clearing state during render makes React render again at once, so a review of another
  // conversation or of an emptied question is not shown.
  const [stored, setReview] = useState<StoredReview>()
  // Sending the question empties it too.
  if (stored && (stored.conversationKey !== conversationKey || !question.trim())) setReview(undefined)
  const maxSeconds = voice?.maxSeconds ?? MAX_VOICE_SECONDS

  // Builds the question anew from the prefix and the chosen wording, so a switch replaces the
  // spoken part instead of adding to it. With the prefix "Hi\n" and the wording "Is Apple up?" the
  // question becomes "Hi\nIs Apple up?".
  const fill = (review: Omit<StoredReview, 'filled'>): void => {
    const { text, mentions } = review.variants[review.mode]
    const added = mentions.filter(({ id }) => !review.prefixMentions.some((mention) => mention.id === id))
    const filled = review.prefix + text
    // Earlier mentions come first, so the cut at MAX_MENTIONS drops spoken ones before those the
    // question already had.
    controller.setQuestion(filled, [...review.prefixMentions, ...added].slice(0, MAX_MENTIONS))
    setReview({ ...review, filled })
  }
  const recorder = useVoiceRecorder(
    {
      enabled: voice !== undefined && !disabled,
      maxSeconds,
      // The key is read before the wait, so onResult can tell whether the conversation changed
      // meanwhile. The call inside reaches the module's function, since a method's name is not in
      // scope in its own body.
      async transcribe(audio, signal) {
        const { key } = controller.store.getState().conversation
        return { spokenIn: key, variants: await transcribe(audio, controller.recentMentions(), signal) }
      },
      onResult({ spokenIn, variants }) {
        // Read from the store now, not from the render, because the user may have typed while the
        // text was on its way.
        const { question: before, additions, conversation } = controller.store.getState()
        // The user has opened another conversation meanwhile.
        if (conversation.key !== spokenIn) return
        // Equal texts leave nothing to choose between, so the mode is then 'raw' and toggleMode
        // does nothing.
        const polished = variants.raw.text !== variants.polished.text
        fill({
          polished,
          mode: polished ? 'polished' : 'raw',
          conversationKey: conversation.key,
          variants,
          prefix: before.trim() ? `${before}\n` : '',
          prefixMentions: additions.mentions,
        })
        // The user may have gone on elsewhere while the text was on its way, such as typing into another field.
        const focused = document.activeElement
        if (focused === null || focused === document.body || watched?.contains(focused)) input?.focus()
      },
      describeFailure: describeVoiceFailure,
      onFailure(failure) {
        if (CHANGED_CAPABILITY.includes(agentErrorCodeOf(failure) ?? '')) void refreshPolicy()
      },
    },
    watched,
  )
  const { state, start, finish, cancel } = recorder
  const isUntouched = stored?.filled === question
  return {
    ...recorder,
    featureOn: voice !== undefined,
    maxSeconds,
    disabled,
    // A press while the microphone is being requested or the text is being made gives up that
    // attempt; from idle or after an error it starts a new one.
    toggle: () => {
      if (state === 'recording') finish()
      else if (state === 'processing' || state === 'requesting') cancel()
      else start()
    },
    review: stored && { polished: stored.polished, mode: stored.mode, edited: !isUntouched },
    toggleMode: () => {
      // After an edit, fill would rebuild the question from the prefix and lose what the user
      // typed.
      if (!stored?.polished || !isUntouched) return
      fill({ ...stored, mode: stored.mode === 'raw' ? 'polished' : 'raw' })
      input?.focus()
    },
    rerecord: () => {
      // Takes the spoken text out again, along with the one line break added before it: "Hi\n"
      // goes back to "Hi". An edited question stays as it is, and the next result is appended to
      // it.
      if (stored && isUntouched) controller.setQuestion(stored.prefix.replace(/\n$/, ''), stored.prefixMentions)
      setReview(undefined)
      start()
    },
    dismiss: () => setReview(undefined),
  }
}

export type ComposerVoice = ReturnType<typeof useComposerVoice>

/** Returns both wordings with their mentions. */
async function transcribe(audio: Blob, recent: readonly Mention[], signal: AbortSignal) {
  const workspace = useAppStore.getState()
  const [current, { watchlist }] = [selectMainChartStock(workspace), workspace]
  const hints = voiceHintsFrom({
    current,
    watchlist,
    recentInstruments: recent.flatMap(({ kind, id, name }) =>
      kind === 'instrument' ? [{ name, instrumentId: id }] : [],
    ),
    recentScripts: recent.flatMap(({ kind, name }) => (kind === 'script' ? [name] : [])),
    indicatorTerms: [...INDICATOR_META_MAP.keys()],
    drawingTerms: DRAWING_TERMS.map((id) => t(`shortcutItems.${id}.label`)),
  })
  const answer = await chartAgentApi.transcribeVoice(audio, hints, signal)
  return fillingsOf(answer, [...watchlist, ...(current ? [current] : [])], signal)
}

async function fillingsOf(
  { text, transcript, polished: isPolished, instruments }: VoiceTranscription,
  known: Parameters<typeof resolveVoiceInstruments>[1],
  signal: AbortSignal,
): Promise<Record<VoiceReview['mode'], Filling>> {
  // Resolved once for both wordings, so they share the same ids and the searches are not repeated.
  const resolved = await resolveVoiceInstruments(instruments, known, (query) => searchForComposer(query, known, signal))
  const polished = linkInstrumentMentions(text, resolved)
  // Without a separate transcript both modes hold the same filling, which onResult recognises by
  // its equal texts.
  return { polished, raw: isPolished && transcript ? linkInstrumentMentions(transcript, resolved) : polished }
}

/** What the user reads when nothing could be written down. */
export function describeVoiceFailure(failure: unknown): string {
  if (failure instanceof EmptyRecording) return t('chartAgentVoice.errors.empty')
  if (failure instanceof VoiceCaptureError) return t(CAPTURE_ERRORS[failure.kind])
  return describeAgentError(failure, t('chartAgentVoice.errors.failed')).text
}
