/**
 * The one statement that a run agrees to in the user's name, paragraph by paragraph. Any other wording
 * stops the run, and is left to the user.
 *
 * This text is a placeholder, shown only by our stand-in site. Replace it with what WeChat shows before
 * an account's first publication: an introduction and three points, 289 characters in all.
 */
export const WECHAT_USE_STATEMENT = [
  '欢迎使用微信公众平台的群发和发表功能。为了维护公众平台的秩序，保障作者和读者的合法权益，请在使用之前仔细阅读并确认以下声明：',
  '1. 你应当遵守法律法规和平台的运营规范，不得制作、发表、传播其禁止的内容，也不得借助本功能为他人从事上述行为提供任何帮助、便利或者推广的渠道。',
  '2. 你应当对所发表的内容负责，确保其真实、准确、来源合法，不得侵犯他人的著作权、名誉权、肖像权和其他合法权益，不得以任何方式骚扰或者误导用户。',
  '3. 如有违反，平台有权不经通知删除相关内容，并视情节轻重暂停或终止提供本功能；由此产生的一切纠纷、损失和法律责任，均由你本人自行承担，与平台及其他用户无关。',
] as const
