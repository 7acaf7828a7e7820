/*
 * Checks two chart pages; their path limits pressing to SINGLE_CHART_BARS.
 */
import { nothingIsDead } from './nothingIsDead.ts'

nothingIsDead('in a chart tab, signed out', { account: undefined }, '/?mode=chart')
nothingIsDead('in an embedded chart', { account: undefined }, '/?mode=embed')
