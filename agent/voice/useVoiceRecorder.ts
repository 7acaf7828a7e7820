import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { VoiceRecorder, type VoiceRecorderOptions } from './VoiceRecorder.ts'

/** A recorder for as long as the component is shown, and only while `watched` is in view. */
export function useVoiceRecorder<Result>(options: VoiceRecorderOptions<Result>, watched: Element | null) {
  const [recorder] = useState(() => new VoiceRecorder(options))
  const { state, error } = useStore(recorder.store)
  useEffect(() => recorder.configure(options))
  useEffect(() => () => recorder.cancel(), [recorder])
  useEffect(() => (watched ? recorder.watch(watched) : undefined), [recorder, watched])
  return {
    state,
    error,
    meter: recorder.meter,
    start: () => void recorder.start(),
    finish: () => void recorder.finish(),
    cancel: () => recorder.cancel(),
    clearError: () => recorder.clearError(),
  }
}
