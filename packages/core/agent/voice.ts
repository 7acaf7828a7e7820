// A spoken question on its way to a text. `AGENT_SCHEMA_LIMITS` says how many hints there may be, and how long.

export interface VoiceInstrument {
  name: string
  code?: string
  instrumentId?: string
}

/** What the user may mention, in the spelling that the text should have. */
export interface VoiceHints {
  instruments: VoiceInstrument[]
  terms: string[]
}

export interface VoiceTranscription {
  /** The polished text, where there is one. */
  text: string
  /** What was said, word for word. */
  transcript: string
  polished: boolean
  /** The instruments that the text names. */
  instruments: VoiceInstrument[]
}
