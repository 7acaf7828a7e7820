import type { SliceAccess } from '#state/workspace/AppState.ts'

/** How far the page has come with its stored workspace and its data source. */
export interface ReadinessSlice {
  /** False again from every change of user until their workspace has loaded. */
  isStoreLoaded: boolean
  /** The last load failed. `loadAppStoreFromPersistence` tries again. */
  hasStoreLoadFailed: boolean
  /** The page need not wait for the cloud any more. A slow service may not have answered by then. */
  isCloudSyncDone: boolean
  /** The first pull after the sign-in has ended, also when it has failed. */
  isFirstPullOver: boolean
  /** The stores hold what the cloud has of this user. */
  isCloudPulled: boolean
  marketDataReady: boolean
  dataSourceReady: boolean
  dataSource: string
  rateLimitedUntil: number
  /** When each kind of data was last read. */
  dataTimestamps: Record<string, number>

  setCloudSyncDone: (isDone: boolean) => void
  setFirstPullOver: () => void
  setCloudPulled: () => void
  setMarketDataReady: (isReady: boolean) => void
  setDataSourceReady: (isReady: boolean) => void
  setDataSource: (dataSource: string) => void
}

export function createReadinessSlice({ set }: SliceAccess): ReadinessSlice {
  return {
    isStoreLoaded: false,
    hasStoreLoadFailed: false,
    isCloudSyncDone: false,
    isFirstPullOver: false,
    isCloudPulled: false,
    marketDataReady: false,
    dataSourceReady: false,
    dataSource: 'go',
    rateLimitedUntil: 0,
    dataTimestamps: {},

    setCloudSyncDone: (isCloudSyncDone) => set({ isCloudSyncDone }),
    setFirstPullOver: () => set({ isFirstPullOver: true }),
    setCloudPulled: () => set({ isCloudPulled: true }),
    setMarketDataReady: (marketDataReady) => set({ marketDataReady }),
    setDataSourceReady: (dataSourceReady) => set({ dataSourceReady }),
    setDataSource: (dataSource) => set({ dataSource }),
  }
}
