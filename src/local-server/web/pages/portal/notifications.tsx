// The server's notices for this account.
import { Bell } from 'lucide-react';
import { Callout } from '../../../../ui/kit/controls/callout';
import { EmptyState } from '../../../../ui/kit/settings-widgets/empty-state';
import type { Visitor } from '../../contract';
import { Column } from '../parts/page';
import { lang, texts } from '../texts/texts';

export const Notifications = ({ visitor: { notices } }: { visitor: Visitor }) => (
  <Column title={texts.nav.notifications}>
    {notices.length === 0 && <EmptyState icon={<Bell />} title={texts.notifications.none} />}
    {notices.map(({ code, severity, title, body }) => (
      <Callout key={code} tone={severity === 'critical' ? 'danger' : severity} title={title[lang]}>
        {body[lang]}
      </Callout>
    ))}
  </Column>
);
