import type { BuiltinCallContext } from '#pine/runtime/PineBuiltin.ts'
import type { PineArgument } from '#pine/runtime/values/PineValue.ts'
import { plotOutputId, textOf } from './plotArguments.ts'

/**
 * The outputs of one call site. A site has one for each title that it is given, which is nearly always just one, so
 * the last is kept at hand and an ordinary bar builds no id.
 */
export class CallSiteOutputs<Output> {
  /** The title and id of the latest call. */
  title = ''
  id = ''

  private givenTitle: PineArgument = undefined
  private latest: Output | undefined = undefined
  private readonly byId = new Map<string, Output>()

  constructor(
    private readonly context: BuiltinCallContext,
    private readonly idPrefix: string,
    private readonly defaultTitle: string,
  ) {
    this.select(undefined)
  }

  /** Returns nothing when the title has no output yet. */
  find(title: PineArgument): Output | undefined {
    if (title !== this.givenTitle) this.select(title)
    return this.latest
  }

  /** Keeps the output for the title that `find` was last given. An output that a limit refused is `undefined`. */
  keep(output: Output | undefined): Output | undefined {
    if (output) this.byId.set(this.id, output)
    return (this.latest = output)
  }

  private select(title: PineArgument): void {
    this.title = textOf(title) ?? this.defaultTitle
    this.givenTitle = title
    this.id = plotOutputId(this.idPrefix, this.context, this.title)
    this.latest = this.byId.get(this.id)
  }
}
