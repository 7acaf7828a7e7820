/*
 * Answers with the picker's category table joined to capability flags read from the data service.
 * A successful read stores the flags in "last", which serves unforced calls for 30 seconds and the
 * snapshot at any age. While a request runs, "underWay" holds its promise for others to await. The
 * categories are built anew for each answer.
 */
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { fieldsOf, isOneOf } from '#packages/core/records/readFields.ts'
import { lowerText, trimmedText } from '#packages/core/records/trimmedText.ts'
import { CAPABILITY_CHANNELS, type ChannelCapability } from '#packages/core/wire/catalogue.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { requestMarketData } from '#services/data/requestMarketData.ts'
import { defaultPickerCategories, type PickerCategory } from './pickerCategories.ts'

const CAPABILITIES_LIFETIME_MS = 30_000

export interface PickerCapabilities {
  infowayEnabled: boolean
  infowayDepthEnabled: boolean
  depthByMarket: Record<string, ChannelCapability>
}

interface PickerCategoriesAnswer {
  categories: PickerCategory[]
  capabilities: PickerCapabilities
}

let last: { capabilities: PickerCapabilities; readAt: number } | undefined
let underWay: Promise<PickerCapabilities> | undefined

onStartFresh(() => (last = underWay = undefined))

/** The categories are the page's own, and the capabilities the service's. Calls that overlap share one request. */
export async function fetchPickerCategories({ forceRefresh = false } = {}): Promise<PickerCategoriesAnswer> {
  if (last && !forceRefresh && Date.now() - last.readAt < CAPABILITIES_LIFETIME_MS) return answerWith(last.capabilities)
  // A forced call passes over the stored answer but still joins a running request. The slot is
  // cleared on failure too, or later reads would keep awaiting the same rejected promise.
  underWay ??= readCapabilities().finally(() => (underWay = undefined))
  return answerWith(await underWay)
}

/** The last answer, however old, with its labels in the present language. */
export function getPickerCategoriesSnapshot(): PickerCategoriesAnswer | undefined {
  return last && answerWith(last.capabilities)
}

/** Entries without a known channel are dropped. */
export function normalizeChannelCapabilities(value: unknown): Record<string, ChannelCapability> {
  const entries = Object.entries(fieldsOf(value)).flatMap(([feature, entry]): [string, ChannelCapability][] => {
    const fields = fieldsOf(entry)
    // Spelling is evened out before the check, so " Stream " passes as "stream".
    const [channel, notes] = [lowerText(fields['channel']), trimmedText(fields['notes'])]
    if (!isOneOf(channel, CAPABILITY_CHANNELS)) return []
    const provider = trimmedText(fields['provider']) || 'none'
    // Nothing but the boolean true makes a channel available: "true" and 1 both give false.
    // Without text, the notes key is absent rather than empty.
    return [[feature, { channel, provider, available: fields['available'] === true, ...(notes && { notes }) }]]
  })
  return Object.fromEntries(entries)
}

async function readCapabilities(): Promise<PickerCapabilities> {
  const reply = await requestMarketData(DATA_ROUTES.capabilities, { method: 'GET' }, { errorLabel: 'capabilities' })
  const { infowayEnabled, infowayDepthEnabled, depthByMarket } = fieldsOf(fieldsOf(reply)['capabilities'])
  const capabilities = {
    infowayEnabled: infowayEnabled === true,
    infowayDepthEnabled: infowayDepthEnabled === true,
    depthByMarket: normalizeChannelCapabilities(depthByMarket),
  }
  // Reached only after the reply has been read, so a failed request leaves the earlier answer and
  // its age untouched.
  last = { capabilities, readAt: Date.now() }
  return capabilities
}

function answerWith(capabilities: PickerCapabilities): PickerCategoriesAnswer {
  // The labels follow the interface language of the moment, which is why the categories are not
  // stored with the capabilities.
  return { categories: defaultPickerCategories(), capabilities }
}
