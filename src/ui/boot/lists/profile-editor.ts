// The screens that add services offer to make a network profile on the spot; its editor is code of its own.
import { lazy } from 'react';

export const LazyProfileEditor = lazy(async () => ({
  default: (await import('../../features/privacy/network/editor/profile-editor')).ProfileEditor,
}));
