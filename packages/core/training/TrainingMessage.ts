/**
 * A text of the run model, by its key in the catalogue. The model also runs in the drill service, which does not know
 * the reader's language, so the page words it. A value can be a text of its own.
 */
export interface TrainingMessage {
  key: string
  values?: Readonly<Record<string, string | number | TrainingMessage>>
}

/** What the run model throws when it refuses a plan, a bar or a command. */
export class TrainingRefusal extends Error {
  override readonly name = 'TrainingRefusal'

  constructor(readonly reason: TrainingMessage) {
    super(reason.key)
  }
}

export function refuse(key: string, values?: TrainingMessage['values']): never {
  throw new TrainingRefusal(values ? { key, values } : { key })
}
