/*
 * Connects the voice recorder to a filter's text: the policy decides whether and how long one may
 * speak, the recording is transcribed with hints from the workspace, and the text goes to onText.
 */
import { selectMainChartStock } from '#agent/asking/entry/askedObjects.ts'
import { useAgentPolicy } from '#agent/service/agentPolicy.ts'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import { describeVoiceFailure } from '#agent/voice/useComposerVoice.ts'
import { useVoiceRecorder } from '#agent/voice/useVoiceRecorder.ts'
import { voiceHintsFrom } from '#agent/voice/voiceMentions.ts'
import { MAX_VOICE_SECONDS } from '#packages/core/agent/contract.ts'
import { INDICATOR_META_MAP } from '#packages/core/indicators/indicatorMeta.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

/** Lets a filter be spoken. `watched` must be in view while it listens. */
export function useFilterVoice(onText: (text: string) => void, watched: Element | null) {
  const voice = useAgentPolicy(({ policy }) => policy?.voice)
  const maxSeconds = voice?.maxSeconds ?? MAX_VOICE_SECONDS
  // Off while no policy is there as well as when the policy has no voice part.
  const featureOn = voice !== undefined
  const recorder = useVoiceRecorder(
    {
      enabled: featureOn,
      maxSeconds,
      // Hints are gathered per transcription, so they follow the stock and watchlist of that
      // moment.
      transcribe: (audio, signal) => chartAgentApi.transcribeVoice(audio, currentHints(), signal),
      onResult: ({ text }) => onText(text),
      describeFailure: describeVoiceFailure,
    },
    watched,
  )
  const { state, error, meter, start, finish, cancel } = recorder
  // One button for all states: it finishes a recording, cancels a pending request or
  // transcription, and otherwise starts.
  function toggle(): void {
    if (state === 'recording') finish()
    else if (state === 'requesting' || state === 'processing') cancel()
    else start()
  }
  return { featureOn, maxSeconds, state, error, meter, start, finish, cancel, toggle }
}

/** Names that are likely to be spoken. */
function currentHints() {
  const workspace = useAppStore.getState()
  return voiceHintsFrom({
    current: selectMainChartStock(workspace),
    watchlist: workspace.watchlist,
    recentInstruments: [],
    recentScripts: [],
    indicatorTerms: [...INDICATOR_META_MAP.keys()],
    drawingTerms: [],
  })
}
