/**
 * Simplified Chinese texts for linking WeChat and a phone number, with `{seconds}` as the
 * placeholder for the wait.
 */
export default {
  link: {
    failed: '微信绑定失败，请重试',
  },
  bindPhone: {
    title: '绑定手机号',
    description: '绑定后可用该手机号登录。验证码显示在运行服务的终端上。',
    close: '关闭',
    phoneLabel: '手机号',
    codeLabel: '验证码',
    invalidPhone: '请输入内地手机号，或带国家代码的号码',
    failed: '绑定失败',
    resendIn: '{seconds} 秒后重发',
    sendCode: '发送验证码',
    submit: '绑定',
    phoneTaken: '该手机号已绑定其他账号',
  },
}
