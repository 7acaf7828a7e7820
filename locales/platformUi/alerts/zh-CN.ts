/**
 * Simplified Chinese alert wording. The condition precedes the threshold, giving 升至 100，触发时 101.
 * Swapping the exit texts would reverse their meaning, since long there buys back and short sells.
 */
export default {
  notifier: {
    title: '预警',
    body: '{name} {condition} {threshold}，触发时 {value}',
    bodyOfRule: '{name} · {rule}，触发时 {value}',
    condAbove: '升至',
    condBelow: '跌至',
    condCross: '穿越',
    fill: {
      strategy_entry: { long: '入场买入', short: '入场做空' },
      strategy_exit: { long: '出场买回', short: '出场卖出' },
    },
    desktopDisabled: '系统通知已在设置中关闭',
    desktopUnsupported: '此浏览器不支持系统通知',
    desktopPermissionDenied: '未获得通知权限',
    emailNotSent: '本地服务不发送邮件',
    webhookUrlEmpty: '请输入 Webhook 地址',
    webhookInvalidUrl: '请输入以 https:// 或 http:// 开头、不含账号密码的地址',
    webhookPrivateHost: 'Webhook 须使用公网地址，不能是本机或内网地址',
    webhookTimedOut: '接收方未及时响应',
    webhookSecretLost: '无法读取签名密钥，请重新输入。',
  },
}
