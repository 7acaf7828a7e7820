// Short forms of a result, for the agent and other readers that want only the latest signals.
import type {
  PineAiFeatures,
  PineScriptResult,
  StrategySignal,
  StrategyStandardOutput,
} from '#packages/core/scripts/PineScriptResult.ts'
import type { PineStrategyCommand } from '#packages/core/scripts/PineStrategyCommand.ts'

const SIGNAL_TITLE = /signal|buy|sell|cross/
const LATEST_COMMAND_COUNT = 50

/** The last value of each plot whose title sounds like a signal, and the shapes that stand on the last bar. */
export function extractSignalsForAI({ plots, shapes }: PineScriptResult): PineAiFeatures {
  const features: PineAiFeatures = {}
  for (const { title, values } of plots) {
    const name = title.toLowerCase()
    if (values.length > 0 && SIGNAL_TITLE.test(name)) features[`script_${name}`] = values.at(-1) || 0
  }
  for (const { conditions, style } of shapes) if (conditions.at(-1)) features[`script_shape_${style}`] = 1
  return features
}

export function buildStrategyStandardOutput({ strategyCommands }: PineScriptResult): StrategyStandardOutput {
  const latest = strategyCommands.slice(-LATEST_COMMAND_COUNT)
  return { signals: latest.flatMap((command) => signalOf(command) ?? []), lastSignalsCount: latest.length }
}

function signalOf(command: PineStrategyCommand): StrategySignal | undefined {
  const { barIndex } = command
  if (command.kind === 'entry') return { barIndex, type: 'entry', direction: command.direction, id: command.id }
  if (command.kind === 'close') return { barIndex, type: 'close', id: command.id }
  return command.kind === 'exit' ? { barIndex, type: 'exit', fromId: command.fromId } : undefined
}
