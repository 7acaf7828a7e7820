/**
 * Words the layout and display settings in Korean. Labels pair with Desc texts that state the
 * effect, and crosshairSyncHint adds that linking applies to all charts. openDisplaySettingsAria
 * names the act of opening, unlike the plain title displaySettings.
 */
export default {
  "canvasControlsAria": "레이아웃과 표시",
  "chartSettingsLabel": "표시",
  "displaySettings": "표시 설정",
  "openDisplaySettingsAria": "표시 설정 열기",
  "invertAxis": "가격축 반전",
  "invertAxisDesc": "높은 가격을 아래에 표시",
  "gridLines": "격자선",
  "gridLinesDesc": "봉 뒤의 보조선",
  "highLowMarks": "고가와 저가",
  "highLowMarksDesc": "보이는 구간의 고점과 저점 표시",
  "dblClickIndicators": "더블 클릭으로 지표 숨기기",
  "dblClickIndicatorsDesc": "다시 더블 클릭하면 표시",
  "crosshairSync": "차트 연동",
  "crosshairSyncDesc": "십자선과 시간 동기화",
  "crosshairSyncHint": "모든 차트에 적용",
  "fullscreenFailed": "브라우저가 전체 화면을 허용하지 않았습니다"
}
