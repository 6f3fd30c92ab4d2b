export { PlaceholderPage as ArticleApiSettingsPage } from '../PlaceholderPage.tsx'
