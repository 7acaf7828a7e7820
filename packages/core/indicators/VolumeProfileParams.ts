export interface VolumeProfileParams {
  rowCount: number
  /** The share of the volume that the value area holds, 0 to 100. */
  valueAreaPercent: number
  /** The longest row as a fraction of the plot's width, 0 to 1 in spite of the name. */
  widthPercent: number
  opacity: number
  showPOC: boolean
  showValueArea: boolean
  /** Splits each row into buying and selling volume. */
  colorBySide: boolean
  /** "#rrggbb". */
  valueAreaLineColor: string
  valueAreaLineStyle: 'solid' | 'dashed'
  /** CSS px. */
  valueAreaLineWidth: number
}

export const DEFAULT_VOLUME_PROFILE_PARAMS: Readonly<VolumeProfileParams> = {
  rowCount: 24,
  valueAreaPercent: 70,
  widthPercent: 0.25,
  opacity: 0.35,
  showPOC: true,
  showValueArea: true,
  colorBySide: true,
  valueAreaLineColor: '#5b8def',
  valueAreaLineStyle: 'solid',
  valueAreaLineWidth: 1,
}
