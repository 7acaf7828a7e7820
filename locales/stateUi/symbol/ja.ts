/**
 * Japanese reasons why an instrument cannot be shown, each opening with {name}.
 */
export default {
  inactive: '{name}は上場廃止または取引終了のため開けません',
  notFound: '{name}の相場データが見つかりません',
}
