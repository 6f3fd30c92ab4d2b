export { PlaceholderPage as ArticlesPage } from '../PlaceholderPage.tsx'
