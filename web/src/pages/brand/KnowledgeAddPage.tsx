export { PlaceholderPage as KnowledgeAddPage } from '../PlaceholderPage.tsx'
