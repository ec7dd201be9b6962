// Stands in for a list that is being read.
import { useTranslator } from '../../texts/ui-translator';

export function LoadingRows({ rows = 2, testId }: { rows?: number; testId?: string }) {
  const { t } = useTranslator();
  return (
    <div role="status" aria-label={t('common.loading')} data-testid={testId} className="flex flex-col gap-3">
      {Array.from({ length: rows }, (_, row) => (
        <div key={row} className="flex animate-pulse items-center gap-3">
          <span className="size-9 shrink-0 rounded-lg bg-pressed" />
          <span className="flex flex-1 flex-col gap-2">
            <span className="h-2.5 w-2/5 rounded-full bg-pressed" />
            <span className="h-2 w-3/5 rounded-full bg-hover" />
          </span>
        </div>
      ))}
    </div>
  );
}
