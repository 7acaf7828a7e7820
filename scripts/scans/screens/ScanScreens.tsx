import { useCrossScan } from '#scripts/scans/useCrossScan.ts'
import { useRankScan } from '#scripts/scans/useRankScan.ts'
import { CrossScanConfigDialog } from './CrossScanConfigDialog.tsx'
import { RankConfigDialog } from './RankConfigDialog.tsx'
import { CrossScanPanel, RankPanel } from './scanPanels.tsx'

/** The four dialogs load together, so that the start of a scan waits for no code. */
export function ScanScreens() {
  return (
    <>
      {useRankScan((state) => state.showRankConfig) && <RankConfigDialog />}
      {useRankScan((state) => state.showRankPanel) && <RankPanel />}
      {useCrossScan((state) => state.showCrossScanConfig) && <CrossScanConfigDialog />}
      {useCrossScan((state) => state.showCrossScanPanel) && <CrossScanPanel />}
    </>
  )
}
