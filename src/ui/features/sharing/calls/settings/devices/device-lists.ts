// The devices that one can choose from, and what a choice means. Devices are known by their names: their numbers differ
// from site to site.
import type { CallsSettings } from '../../../../../../shared/app/settings';
import type { NamedMediaDevice } from '../../../../../../shared/services/media-permission';
import { MEDIA_DEVICE_KINDS, type MediaDeviceKind } from '../../../../../../shared/services/page-messages';
import type { SelectOption } from '../../../../../kit/controls/select-field';
import type { CallsTranslator } from '../../calls-translator';

const MAX_DEVICES_PER_KIND = 32;
const MAX_DEVICE_LABEL = 256;

export type DeviceLists = {
  readonly labels: Readonly<Record<MediaDeviceKind, readonly string[]>>;
  /** With those that have no name. */
  readonly counts: Readonly<Record<MediaDeviceKind, number>>;
  /** There are devices, and each has its name. */
  readonly labeled: boolean;
};

export function buildDeviceLists(devices: readonly NamedMediaDevice[]): DeviceLists {
  const named = devices.map(({ kind, label }) => ({ kind, label: label.trim().slice(0, MAX_DEVICE_LABEL) }));
  const ofKind = (kind: MediaDeviceKind) => named.filter((device) => device.kind === kind).map(({ label }) => label);
  const perKind = <Value>(read: (labels: readonly string[]) => Value) =>
    Object.fromEntries(MEDIA_DEVICE_KINDS.map((kind) => [kind, read(ofKind(kind))])) as Record<MediaDeviceKind, Value>;
  return {
    labels: perKind((labels) => [...new Set(labels.filter(Boolean))].slice(0, MAX_DEVICES_PER_KIND)),
    counts: perKind((labels) => labels.length),
    labeled: named.length > 0 && named.every(({ label }) => label !== ''),
  };
}

type ChosenDevice = CallsSettings['devices'][MediaDeviceKind];

const SYSTEM = 'system';
const MISSING = 'missing';
const valueAt = (position: number) => `d:${position}`;

export function deviceOptions(labels: readonly string[], chosen: ChosenDevice, { t }: CallsTranslator): SelectOption[] {
  const isMissing = chosen !== null && !labels.includes(chosen.label);
  return [
    { value: SYSTEM, label: t('devices.system') },
    ...labels.map((label, position) => ({ value: valueAt(position), label })),
    ...(isMissing ? [{ value: MISSING, label: t('devices.missing', { label: chosen.label }) }] : []),
  ];
}

export function deviceSelectValue(labels: readonly string[], chosen: ChosenDevice): string {
  if (chosen === null) return SYSTEM;
  const position = labels.indexOf(chosen.label);
  return position < 0 ? MISSING : valueAt(position);
}

/** Undefined changes nothing. */
export function deviceChoiceFromValue(labels: readonly string[], value: string): ChosenDevice | undefined {
  if (value === SYSTEM) return null;
  const label = labels.find((_, position) => valueAt(position) === value);
  return label === undefined ? undefined : { label };
}
