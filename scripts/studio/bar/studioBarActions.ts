import type { ComponentType } from 'react'
import type { ScriptKind } from '#packages/core/wire/scriptSync.ts'
import { RankButton } from '#scripts/scans/RankButton.tsx'
import { FavoriteStrategiesMenu } from './FavoriteStrategiesMenu.tsx'

interface StudioBarAction {
  id: string
  /** The kinds of script for which it shows. Without a list it always shows. */
  kinds?: readonly ScriptKind[]
  /** A small ghost button that brings its own menu or dialog, and loads that when it is first opened. */
  Control: ComponentType
}

/** The buttons that other screens add to the studio's action bar. They stand before the run button, in this order. */
export const STUDIO_BAR_ACTIONS: readonly StudioBarAction[] = [
  { id: 'favorites', Control: FavoriteStrategiesMenu },
  { id: 'rank', Control: RankButton },
]
