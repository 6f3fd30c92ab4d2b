export { PlaceholderPage as ArticleDetailPage } from '../PlaceholderPage.tsx'
