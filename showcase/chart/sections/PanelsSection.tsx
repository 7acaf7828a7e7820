/*
 * Switches the volume panel, its average and the sector legend, and saves the chart as a picture.
 */
import { useState } from 'react'
import type { ChartController } from '#chart/engine/ChartController.ts'
import { Actions, Choice, Section, Toggle, type SectionProps } from '#showcase/chart/controls/controls.tsx'

const SECTOR = { conceptName: '白酒', leaderName: '贵州茅台', conceptMoneyFlowWan: 18_250 }

/**
 * For the average, 'off' is not a number, so it falls through to a period of 0.
 */
export function PanelsSection({ chart }: SectionProps) {
  const [failure, setFailure] = useState('')
  const save = () => {
    // An earlier message goes away before the new attempt. A failure in capturing or in the
    // download step ends up in the alert.
    setFailure('')
    savePicture(chart).catch((error: unknown) => setFailure(String(error)))
  }
  return (
    <Section title="Panels and legend">
      <Toggle name="volume" label="Volume" initial apply={chart.setShowVolume} />
      <Choice
        name="volumeAverage"
        label="Volume average"
        options={['20', '5', '60', 'off']}
        apply={(period) => chart.setVolumeMaPeriod(Number(period) || 0)}
      />
      <Toggle name="sector" label="Sector in the legend" apply={(on) => chart.setLegendContext(on ? SECTOR : null)} />
      <Actions actions={{ 'Save as PNG': save }} />
      {failure && <p role="alert">{failure}</p>}
    </Section>
  )
}

async function savePicture(chart: ChartController): Promise<void> {
  const { dataUrl } = await chart.captureScreenshot()
  // The link is never put into the document: clicking it is enough to start the download.
  Object.assign(document.createElement('a'), { href: dataUrl, download: 'chart.png' }).click()
}
