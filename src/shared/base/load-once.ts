// For code that is loaded at its first use, by whoever comes first.

/** All who ask share one answer. A failure is not remembered: the next one to ask tries again. */
export function loadOnce<Result>(load: () => Promise<Result>): () => Promise<Result> {
  let loading: Promise<Result> | null = null;
  return () => {
    loading ??= load().catch((error) => {
      loading = null;
      throw error;
    });
    return loading;
  };
}
