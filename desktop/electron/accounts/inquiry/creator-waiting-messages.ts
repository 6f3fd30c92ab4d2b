/** What the user should do while the platform's back office doesn't accept a login yet. */
const WAITING_MESSAGES: Readonly<Record<string, string>> = {
  dayu_credential_missing: '尚未收到大鱼号后台登录凭证，请在当前授权窗口完成登录并返回大鱼号。',
  dayu_session_rejected:
    '大鱼号后台尚未认可当前登录，请在授权窗口完成登录回跳或验证；已保留当前窗口。',
  dayu_no_creator:
    '已登录，但尚未识别到大鱼号，请在授权窗口完成账号选择或入驻；入驻审核不影响保存已有账号的登录。',
  dayu_check_unavailable:
    '正在核对大鱼号后台登录状态，暂未收到有效结果；请保持授权窗口打开，系统会继续检测。',
  douyin_credential_missing: '尚未收到抖音创作者后台登录凭证，请在当前授权窗口扫码或验证码登录。',
  douyin_session_rejected:
    '抖音创作者登录状态已失效或尚未登录，请在当前授权窗口重新扫码登录；已保留当前窗口。',
  douyin_no_creator: '已收到登录状态，但尚未识别到抖音创作者账号信息，请在授权窗口核对账号。',
  douyin_check_unavailable:
    '正在核对抖音创作者后台登录状态，暂未收到有效结果；请保持授权窗口打开，系统会继续检测。',
  netease_credential_missing:
    '尚未收到网易号后台登录凭证，请在当前授权窗口完成登录；其他浏览器的登录不会自动同步。',
  netease_session_rejected: '网易号后台尚未认可当前登录，请在授权窗口完成登录；已保留当前窗口。',
  netease_no_creator: '已登录网易，但还没有可绑定的网易号，请在授权窗口核对账号。',
  netease_check_unavailable:
    '正在核对网易号后台登录状态，暂未收到有效结果；请保持授权窗口打开，系统会继续检测。',
  sohu_credential_missing:
    '尚未收到搜狐登录凭证，请在当前授权窗口完成登录；其他浏览器的登录不会自动同步。',
  sohu_session_rejected:
    '已收到搜狐凭证，但创作者后台尚未认可登录，请在授权窗口完成登录回跳或验证。',
  sohu_select_creator: '搜狐已登录，请在授权窗口选择要绑定的搜狐号并进入创作者后台。',
  sohu_no_creator: '搜狐已登录，但当前登录下没有可绑定的搜狐号，请在授权窗口核对账号。',
  sohu_creator_unavailable: '搜狐已登录，但所选搜狐号状态不可用，请在平台后台核对。',
  sohu_check_unavailable:
    '正在核对搜狐创作者登录状态，后台暂未返回有效结果；授权窗口和登录状态已保留。',
}

/** Undefined for a reason that needs no words of its own. */
export function creatorWaitingMessage(reason: string): string | undefined {
  return Object.hasOwn(WAITING_MESSAGES, reason) ? WAITING_MESSAGES[reason] : undefined
}
