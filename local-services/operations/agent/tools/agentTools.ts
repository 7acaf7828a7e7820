import type { z } from 'zod'
import { calculateSummary } from './calculateSummary.ts'
import { findInstruments } from './findInstruments.ts'

/** Everything that reads something for an answer. The page finds the texts of a step under the same names. */
export const AGENT_TOOLS = {
  find_instruments: findInstruments,
  calculate_summary: calculateSummary,
}

export type AgentTools = typeof AGENT_TOOLS
export type ToolName = keyof AgentTools
export type ToolArguments<Name extends ToolName> = z.input<AgentTools[Name]['args']>
export type ToolData<Name extends ToolName> = Awaited<ReturnType<AgentTools[Name]['run']>>['data']
