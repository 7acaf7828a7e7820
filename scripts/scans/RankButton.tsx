/*
 * Shows a button whose menu opens either of two scans, and one dialog that holds the screens of
 * both. The state lives in the two scan stores, and the component reads only flags from them: a
 * running scan turns the icon into a spinner, and a flag for a settings or result screen mounts
 * the dialog. A menu choice therefore only calls a store's open function, and the dialog follows
 * from the flags.
 */
import { ChartCandlestick, List, ListOrdered } from 'lucide-react'
import { useEffect, type RefObject } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { LateDialog } from '#app/kit/dialog/LateDialog.tsx'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'
import { MenuItem } from '#app/kit/menu/MenuItem.tsx'
import { MenuOrSheet } from '#app/kit/menu/MenuOrSheet.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'
import { Spinner } from '#app/kit/status/Spinner.tsx'
import { cancelCrossScan, openCrossScan, showCrossScanScreen, useCrossScan } from './useCrossScan.ts'
import { cancelRank, openRank, showRankScreen, useRankScan } from './useRankScan.ts'

const ScanScreens = lazyWithRetry(() => import('./screens/ScanScreens.tsx'), 'ScanScreens', {
  displayKey: 'scriptStudio.crossScanner.rank',
})

/** The studio's way to both scans. A scan goes on while its dialog is closed, and stops when the studio is. */
export function RankButton() {
  const { t } = useI18n()
  const { button, dropdown } = useDropdown()
  const showsRank = useRankScan((state) => state.showRankConfig || state.showRankPanel)
  const showsCrossScan = useCrossScan((state) => state.showCrossScanConfig || state.showCrossScanPanel)
  const isRanking = useRankScan((state) => state.rankRunning)
  const isScanning = useCrossScan((state) => state.crossScanComputing)
  // The cancel function is returned as the effect's cleanup, not called here. With the empty list
  // it runs on unmount and not after a mere re-render.
  useEffect(() => cancelRank, [])
  useEffect(() => cancelCrossScan, [])

  function toggleMenu(): void {
    // The screens' code starts to load while the user is still choosing from the menu.
    ScanScreens.preload()
    button.onClick()
  }

  // The menu closes at once, without waiting for the promise of the opened scan.
  function choose(open: () => Promise<void>): void {
    dropdown.onClose()
    void open()
  }

  return (
    <>
      <Button
        {...button}
        variant="ghost"
        size="sm"
        icon={isRanking || isScanning ? <Spinner size="sm" decorative /> : <Icon icon={ListOrdered} size="sm" />}
        aria-haspopup="menu"
        data-guide-target="reverse-btn"
        onClick={toggleMenu}
      >
        {t('scriptStudio.crossScanner.rank')}
      </Button>
      {dropdown.isOpen && (
        <RankModeDropdown
          {...dropdown}
          onSingleRank={() => choose(openRank)}
          onCrossScan={() => choose(openCrossScan)}
        />
      )}
      {(showsRank || showsCrossScan) && (
        <LateDialog screen={ScanScreens} onClose={closeScreens}>
          <ScanScreens />
        </LateDialog>
      )}
    </>
  )
}

/**
 * Both stores are told, because the dialog stays mounted while either still has a screen to show.
 */
function closeScreens(): void {
  showRankScreen('none')
  showCrossScanScreen('none')
}

interface RankModeDropdownProps {
  anchorRef: RefObject<HTMLElement | null>
  onClose: () => void
  onSingleRank: () => void
  onCrossScan: () => void
}

/**
 * Mounted only while the dropdown is open, so `isOpen` is fixed below. The anchor and `onClose`
 * pass through `menu`.
 */
function RankModeDropdown({ onSingleRank, onCrossScan, ...menu }: RankModeDropdownProps) {
  const { t } = useI18n()
  return (
    <MenuOrSheet {...menu} isOpen label={t('scriptStudio.crossScanner.rankTooltip')} placement="top-start">
      <MenuItem
        icon={<Icon icon={ChartCandlestick} />}
        label={t('scriptStudio.crossScanner.singleRank')}
        description={t('scriptStudio.crossScanner.singleRankDesc')}
        onClick={onSingleRank}
      />
      <MenuItem
        icon={<Icon icon={List} />}
        label={t('scriptStudio.crossScanner.crossRank')}
        description={t('scriptStudio.crossScanner.crossRankDesc')}
        onClick={onCrossScan}
      />
    </MenuOrSheet>
  )
}
