export { PlaceholderPage as ManualArticlePage } from '../PlaceholderPage.tsx'
