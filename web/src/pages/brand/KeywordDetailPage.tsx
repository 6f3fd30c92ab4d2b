export { PlaceholderPage as KeywordDetailPage } from '../PlaceholderPage.tsx'
