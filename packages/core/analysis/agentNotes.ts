/** The panel that a group of notes belongs to. */
export interface AgentNoteTarget {
  pane: 'volume' | 'indicator'
  /** The indicator's type. This field and the two below are for indicator panes only. */
  indicatorId?: string
  instanceId?: string
  params?: Readonly<Record<string, unknown>>
}

/** A remark of the agent on the volume bars or on an indicator's panel. */
export interface AgentIndicatorNote {
  id: string
  kind: 'point' | 'hline' | 'zone' | 'span'
  /** Anything but "bullish" and "bearish" is neutral. */
  tone?: string
  text?: string
  /** The bar of a point, or the first bar of a span. */
  timeMs?: number
  toMs?: number
  /** The value of a point or a line, or the lower edge of a zone. */
  value?: number
  toValue?: number
  /** The output line on which a point sits. */
  line?: string
}

export interface AgentNotePane {
  target: AgentNoteTarget
  /** The indicator instance that the notes were written against. */
  instanceKey?: string
  createdAt?: number
  notes: readonly AgentIndicatorNote[]
}
