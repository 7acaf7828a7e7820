// The tools as a language model gets them, and what becomes of its calls.
import { z } from 'zod'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { cutText } from '#local-services/operations/agent/blocks/draftBlock.ts'
import type { AgentTools } from '#local-services/operations/agent/tools/agentTools.ts'
import { nameAmong } from '#local-services/operations/agent/tools/plainValues.ts'
import { describeProblems } from '#local-services/operations/agent/tools/describeProblems.ts'
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import type { KeyLevel } from '#packages/core/agent/Turn.ts'
import { fieldsOf, isOneOf, listOf } from '#packages/core/records/readFields.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { cleanModelText } from './AnswerText.ts'
import type { ReadFigures } from './facts/figures.ts'
import type { ModelTools, ToolCall } from './server/ModelServer.ts'
import { readArguments } from './readArguments.ts'
import { tellFinding } from './tellFinding.ts'

const { Turn: TURN } = AGENT_SCHEMA_LIMITS

/** How the model adds the parts of an answer that aren't text. It reads nothing, so the steps don't show it. */
export const ADDITIONS = 'add_to_answer'
const MAX_LEVELS = 8
const MAX_RISKS = 5
const textArg = (maxLength: number) =>
  z
    .string()
    .trim()
    .min(1)
    .transform((text) => cutText(text, maxLength))
const levelArg = z.object({
  price: z.number(),
  label: textArg(80),
  kind: z.enum(['support', 'resistance', 'other']).default('other'),
})
const riskArg = textArg(300)
const followUpArg = textArg(120)
const additions = z.object({
  keyLevels: z
    .array(levelArg)
    .max(MAX_LEVELS)
    .optional()
    .describe('Prices worth watching, each taken from a result. The user can mark them on the chart.'),
  risks: z.array(riskArg).max(MAX_RISKS).optional().describe('What speaks against the answer.'),
  followUps: z.array(followUpArg).max(TURN.followUps.maxItems).optional().describe('What the user might ask next.'),
})

/** Describing the tools takes longer than all else that the service does for an answer. */
const describedTools = new WeakMap<AgentTools, ModelTools>()

export function describeTools(known: AgentTools): ModelTools {
  let described = describedTools.get(known)
  if (described) return described
  const all = Object.entries(known).map(([name, { purpose, args }]) => ({ name, purpose, args: args as z.ZodType }))
  const last = { name: ADDITIONS, purpose: 'Adds key levels, risks and next questions to the answer.', args: additions }
  const tools = [...all, last].map(({ name, purpose, args }) => {
    // Some servers refuse a schema that names its dialect.
    const { $schema: _dialect, ...parameters } = z.toJSONSchema(args, { io: 'input', override: simplify })
    return { type: 'function', function: { name, description: purpose, parameters } }
  })
  described = { json: JSON.stringify(tools), names: new Set([...Object.keys(known), ADDITIONS]) }
  describedTools.set(known, described)
  return described
}

/**
 * The patterns of dates alone would take a tenth of the room that a model has, and their formats say the same. A text that is
 * too long is refused with its limit.
 */
function simplify({ jsonSchema }: { jsonSchema: z.core.JSONSchema.BaseSchema }): void {
  delete jsonSchema.minLength
  delete jsonSchema.maxLength
  if (jsonSchema.format) delete jsonSchema.pattern
  delete jsonSchema.propertyNames
  // Some servers make a grammar of the schemas, which their model must follow. They take "{}" for a record, though it stands
  // for any value, and refuse every question for a pattern with shorter signs than these.
  if (JSON.stringify(jsonSchema.additionalProperties) === '{}') delete jsonSchema.additionalProperties
  const plain = jsonSchema.pattern?.replaceAll('(?:', '(').replaceAll('[\\d', '[0-9').replaceAll('\\d', '[0-9]')
  if (plain) jsonSchema.pattern = plain
}

/** Runs the calls of one answer. A model may repeat one, and the user would see each step and table again. */
export class CallRunner {
  private readonly earlier = new Map<string, { told: unknown; isProposal: boolean }>()

  constructor(
    private readonly answering: Answering,
    private readonly read: ReadFigures,
  ) {}

  /** Returns what the model reads of the result. */
  async run({ name, ...given }: Pick<ToolCall, 'name' | 'arguments'>): Promise<unknown> {
    const names = [...Object.keys(this.answering.tools), ADDITIONS]
    const call = { ...given, name: nameAmong(names, name) ?? name }
    const key = `${call.name} ${call.arguments}`
    const earlier = this.earlier.get(key)
    if (earlier) return earlier.isProposal ? { error: 'You have proposed this already.' } : earlier.told
    const { proposals, steps } = this.answering
    const countBefore = proposals.length
    const told = await runCall(this.answering, call, this.read)
    const isDone = steps.at(-1)?.name === call.name && !isOneOf(steps.at(-1)!.state, ['rejected', 'failed'])
    if (isDone) this.earlier.set(key, { told, isProposal: proposals.length > countBefore })
    return told
  }
}

async function runCall(
  answering: Answering,
  { name, arguments: text }: Pick<ToolCall, 'name' | 'arguments'>,
  read: ReadFigures,
): Promise<unknown> {
  const args = parseArguments(text)
  if (!args) return { error: 'The arguments are no JSON object.' }
  if (name === ADDITIONS) return addToAnswer(answering, args, read)
  const stepsBefore = answering.steps.length
  const outcome = await answering.call(name, args, readArguments)
  if (!outcome.ok) {
    // The answer tells of a refused step, and then needn't name the request that it quotes once more.
    if (answering.steps.length > stepsBefore && typeof args['quote'] === 'string') answering.quoteFor(args['quote'])
    return { error: outcome.reason }
  }
  const { evidence = [], proposal } = outcome.finding
  const told = tellFinding(outcome.finding, outcome.digest, answering.reading)
  // What the model would do to the chart is its own word. A price that it draws is known only if it has read it.
  if (proposal) return told
  const ids = evidence.map(idOf)
  read.add(args, undefined)
  evidence.forEach((item, index) => read.add(item, ids[index]))
  // The figures of a long text are only known by their digits, without "million" or "%".
  read.add(typeof told === 'string' ? told.split('\n\n') : told, ids[0])
  return told
}

/** They may be written as JSON twice, and "null" means none. */
function parseArguments(text: string): Record<string, unknown> | undefined {
  const written = parseJson(text.trim() || '{}')
  const args = typeof written === 'string' ? parseJson(written) : written
  if (args === null) return {}
  return isPlainRecord(args) ? args : undefined
}

/** The bars that a research result rests on have the id that stands for the whole of it. */
function idOf(item: object): string | undefined {
  const { id, evidence } = item as { id?: string; evidence?: { id: string } }
  return id ?? evidence?.id
}

/** Takes whatever can be read. The answer often stands in the same reply, and then the model isn't asked for the rest again. */
function addToAnswer(answering: Answering, args: Record<string, unknown>, read: ReadFigures): object {
  const given = fieldsOf(readArguments({ args: additions }, args, answering.reading, { isPartial: true }))
  const leftOut: string[] = []
  const soundOf = <Item>(name: keyof z.input<typeof additions>, type: z.ZodType<Item>, max: number): Item[] => {
    const checked = listOf(given[name]).map((item) => type.safeParse(item))
    leftOut.push(...checked.flatMap(({ error }) => (error ? `${name}: ${describeProblems(error)}` : [])))
    return checked.flatMap(({ data }) => data ?? []).slice(0, max)
  }
  const keyLevels = soundOf('keyLevels', levelArg, MAX_LEVELS)
  const levels = keyLevels.flatMap((level): KeyLevel[] => {
    const evidenceIds = read.sourcesOf({ value: level.price, tolerance: 0, isRound: false, isPercent: false })
    const label = cleanModelText(level.label)
    return evidenceIds?.length ? [{ ...level, label, evidenceIds, sourceType: 'measurement' }] : []
  })
  const risks = soundOf('risks', riskArg, MAX_RISKS)
  const followUps = soundOf('followUps', followUpArg, TURN.followUps.maxItems)
  if (levels.length > 0) answering.addLevels(levels)
  if (risks.length > 0) answering.addRisks(risks.map(cleanModelText))
  if (followUps.length > 0) answering.followUps = followUps.map(cleanModelText)
  const unread = keyLevels.filter(({ price }) => !levels.some((level) => level.price === price))
  if (unread.length > 0) {
    const prices = unread.map(({ price }) => price).join(', ')
    leftOut.push(`No result has the price ${prices}. Give it exactly as it was read.`)
  }
  return {
    added: { keyLevels: levels.length, risks: risks.length, followUps: followUps.length },
    ...(leftOut.length > 0 && { leftOut: leftOut.join(' ') }),
  }
}
