import { useState } from 'react'
import { useDowReferenceIndex } from '#chart/host/analyses/useDowReferenceIndex.ts'
import type { LayerProps } from '#chart/host/layers/ChartLayer.ts'
import { useOpenAnalysis } from '#features/analyses/analysisScreens.ts'
import { readStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'
import { DowTheoryOnboarding } from './DowTheoryOnboarding.tsx'

const INTRODUCED_KEY = 'dow-theory-introduced'

/** Feeds Dow theory its reference index, and introduces it once, when the user switches it on. */
export function DowTheoryLayer({ isActive }: LayerProps) {
  useDowReferenceIndex()
  // The code of this layer may load late. By then the user may have opened the settings of a restored Dow theory.
  const [introduces, setIntroduces] = useState(() => {
    const { type, isSwitchedOn } = useOpenAnalysis.getState()
    return isActive && type === 'DOW_THEORY' && isSwitchedOn && readStoredJson(INTRODUCED_KEY) !== true
  })

  function close(): void {
    writeStoredJson(INTRODUCED_KEY, true)
    setIntroduces(false)
  }

  return introduces && <DowTheoryOnboarding onClose={close} />
}
