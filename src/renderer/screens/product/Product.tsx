import { Route, Routes } from 'react-router'
import { ProductIndex } from './ProductIndex.tsx'
import { RoutedWorkEditor } from './WorkEditor.tsx'

export const Product = () => (
  <Routes>
    <Route index element={<ProductIndex />} />
    <Route path="new" element={<RoutedWorkEditor />} />
    <Route path=":recordId" element={<RoutedWorkEditor />} />
    <Route path="*" element={<ProductIndex />} />
  </Routes>
)
