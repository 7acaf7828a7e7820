/**
 * Derives the type from the array, so a new asset type is added once.
 */
const ASSET_TYPES = ['stock', 'index', 'etf', 'bond', 'futures', 'forex', 'crypto'] as const
export type AssetType = (typeof ASSET_TYPES)[number]
