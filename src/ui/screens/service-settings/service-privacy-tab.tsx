// What is kept from the service, and what it may use.

import type { ServiceInstance } from '../../../shared/services/service';
import { ServiceLockPanel } from '../../features/privacy/lock/settings/service-lock-panel';
import { SettingsStack } from '../../kit/settings-pages/settings-page-header';
import { BlockingSetting } from './blocking-setting';
import { DevicePermissions } from './device-permissions';

export const ServicePrivacyTab = ({ service }: { service: ServiceInstance }) => (
  <SettingsStack>
    <ServiceLockPanel service={service} />
    <BlockingSetting service={service} />
    <DevicePermissions service={service} />
  </SettingsStack>
);
