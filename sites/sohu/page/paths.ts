export const EDITOR_PATH = '/mpfe/v4/contentManagement/news/addarticle'
export const SHORT_POST_PATH = '/mpfe/v4/contentManagement/news/addmoment'
export const LIST_PATH = '/mpfe/v4/contentManagement/first/page'
