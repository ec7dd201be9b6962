// Explains what is odd about a name, where the user decides about an account or a device.
import { checkLabel } from '../../../../shared/chat/label-check';
import { Callout } from '../../../kit/controls/callout';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';

/**
 * Checks a name and, if it carries a risk, shows a warning with a sentence for its kind, one line
 * for each risk and the suspicious characters with what they look like. It uses the same
 * checkLabel as hasLabelRisk, so the notice appears for just those names that get a badge.
 */
export function LabelRiskNotice({ name, kind }: { name: string; kind: 'account' | 'device' }) {
  const { t } = useHvChatTranslator();
  const { risks, chars } = checkLabel(name);
  // The risks alone decide: characters reported without a risk would not be shown.
  if (risks.length === 0) return null;
  return (
    <div role="note">
      <Callout tone="warning" title={t('labelRisk.title')}>
        <p>{t(`labelRisk.${kind}`)}</p>
        <ul className="mt-1.5 list-disc space-y-0.5 pl-4">
          {risks.map((risk) => (
            <li key={risk}>{t(`labelRisk.reason.${risk}`)}</li>
          ))}
        </ul>
        {chars.length > 0 && (
          <>
            <p className="mt-1.5">{t('labelRisk.chars')}</p>
            <ul className="mt-0.5 space-y-0.5">
              {chars.map(({ char, looksLike, codePoint }) => (
                <li key={char}>
                  <bdi className="font-semibold text-foreground">{char}</bdi>{' '}
                  {t('labelRisk.looksLike', { char: looksLike })}{' '}
                  <span className="font-mono text-micro text-subtle">{codePoint}</span>
                </li>
              ))}
            </ul>
          </>
        )}
      </Callout>
    </div>
  );
}
