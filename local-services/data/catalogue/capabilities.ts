/*
 * Declares a fixed capabilities reply in which quotes and bars are streamed, trades, depth and
 * order flow are absent, and no market is listed for depth.
 */
import { BAR_ORIGIN } from '#local-services/data/Sources.ts'
import type { CapabilitiesReply, ChannelCapability } from '#packages/core/wire/catalogue.ts'

const STREAMED: ChannelCapability = { channel: 'stream', provider: BAR_ORIGIN, available: true }
const ABSENT: ChannelCapability = { channel: 'none', provider: 'none', available: false }

export const CAPABILITIES: CapabilitiesReply = {
  capabilities: {
    quote: STREAMED,
    bar: STREAMED,
    trade: ABSENT,
    depth: ABSENT,
    orderflow: ABSENT,
    infowayEnabled: true,
    infowayDepthEnabled: false,
    depthByMarket: {},
  },
}
