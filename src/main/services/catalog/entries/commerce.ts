// Seller centres and shops.
import { siBlibli, siGrab, siShopee, siShopify, siTiktok } from 'simple-icons';
import { defineEntries } from '../define-entries';
import { countryHosts, OAUTH_APPLE, OAUTH_FACEBOOK, OAUTH_GOOGLE, site, TIKTOK_HOSTS } from '../host-sets';
import { brandIcon, letterIcon } from '../icon-drawing';
import { CLIP } from '../permission-sets';
import { noUnread, titleAny } from '../unread-strategies';

const SELLER = ['seller', 'penjual', 'toko', 'olshop', 'marketplace', 'jualan', 'chat pembeli', 'pesanan'];

export const COMMERCE = defineEntries('commerce', [
  {
    id: 'shopee',
    name: 'Shopee Seller Centre',
    shortName: 'Shopee Seller',
    url: 'https://seller.shopee.co.id/',
    allowCustomUrl: true,
    description: {
      id: 'Pesanan, produk, dan chat pembeli Shopee Indonesia. Untuk negara lain, ganti alamatnya, mis. https://seller.shopee.com.my.',
      en: 'Orders, products, and buyer chats on Shopee Indonesia. For another country change the address, e.g. https://seller.shopee.com.my.',
    },
    keywords: [...SELLER, 'seller centre', 'shopee chat'],
    icon: brandIcon(siShopee),
    unread: titleAny,
    permissions: CLIP,
    allowedHosts: [
      ...countryHosts('shopee', ['co.id', 'com.my', 'sg', 'ph', 'co.th', 'vn', 'tw', 'com.br']),
      ...OAUTH_GOOGLE,
      ...OAUTH_FACEBOOK,
      ...OAUTH_APPLE,
    ],
  },
  {
    id: 'tokopedia',
    name: 'Tokopedia Seller',
    shortName: 'Tokopedia',
    url: 'https://seller.tokopedia.com/',
    description: {
      id: 'Pesanan, produk, dan chat pembeli toko Tokopedia Anda.',
      en: 'Orders, products, and buyer chats of your Tokopedia shop.',
    },
    keywords: [...SELLER, 'tokped', 'seller center'],
    icon: letterIcon('To', '#03ac0e'),
    unread: titleAny,
    permissions: CLIP,
    allowedHosts: [...site('tokopedia.com'), ...TIKTOK_HOSTS, ...OAUTH_GOOGLE],
  },
  {
    id: 'tiktok-shop',
    name: 'TikTok Shop Seller Center',
    shortName: 'TikTok Shop',
    url: 'https://seller-id.tiktok.com/',
    allowCustomUrl: true,
    description: {
      id: 'Pesanan, produk, dan chat pembeli TikTok Shop Indonesia. Untuk negara lain, ganti alamatnya, mis. https://seller-my.tiktok.com.',
      en: 'Orders, products, and buyer chats on TikTok Shop Indonesia. For another country change the address, e.g. https://seller-my.tiktok.com.',
    },
    keywords: [...SELLER, 'tiktok', 'tokopedia', 'live shopping', 'seller center'],
    icon: brandIcon(siTiktok, { badge: { text: 'Sh', color: '#fe2c55' } }),
    unread: titleAny,
    permissions: CLIP,
    allowedHosts: [
      ...TIKTOK_HOSTS,
      ...site('tiktokglobalshop.com'),
      ...site('tokopedia.com'),
      ...OAUTH_GOOGLE,
      ...OAUTH_APPLE,
    ],
  },
  {
    id: 'lazada',
    name: 'Lazada Seller Center',
    shortName: 'Lazada Seller',
    url: 'https://sellercenter.lazada.co.id/',
    allowCustomUrl: true,
    description: {
      id: 'Pesanan, produk, dan chat pembeli Lazada Indonesia. Untuk negara lain, ganti alamatnya, mis. https://sellercenter.lazada.com.my.',
      en: 'Orders, products, and buyer chats on Lazada Indonesia. For another country change the address, e.g. https://sellercenter.lazada.com.my.',
    },
    keywords: [...SELLER, 'laz', 'seller center'],
    icon: letterIcon('Lz', '#0f146d'),
    unread: titleAny,
    permissions: CLIP,
    allowedHosts: [
      ...countryHosts('lazada', ['co.id', 'com.my', 'sg', 'com.ph', 'co.th', 'vn', 'com']),
      ...OAUTH_GOOGLE,
      ...OAUTH_FACEBOOK,
    ],
  },
  {
    id: 'blibli',
    name: 'Blibli Seller Center',
    shortName: 'Blibli Seller',
    url: 'https://seller.blibli.com/',
    description: {
      id: 'Pesanan, produk, dan chat pembeli toko Blibli Anda.',
      en: 'Orders, products, and buyer chats of your Blibli shop.',
    },
    keywords: [...SELLER, 'seller center'],
    icon: brandIcon(siBlibli),
    unread: titleAny,
    permissions: CLIP,
    allowedHosts: [...site('blibli.com'), ...OAUTH_GOOGLE],
  },
  {
    id: 'shopify',
    name: 'Shopify Admin',
    url: 'https://admin.shopify.com/',
    description: {
      id: 'Kelola toko online Shopify: pesanan, produk, dan pelanggan.',
      en: 'Run your Shopify store: orders, products, and customers.',
    },
    keywords: ['toko online', 'olshop', 'ecommerce', 'store', 'pesanan', 'jualan'],
    icon: brandIcon(siShopify),
    unread: noUnread, // the title holds names of products and orders, never a count
    permissions: CLIP,
    allowedHosts: [
      ...site('shopify.com'),
      ...site('myshopify.com'),
      ...OAUTH_GOOGLE,
      ...OAUTH_FACEBOOK,
      ...OAUTH_APPLE,
    ],
  },
  {
    id: 'grab-merchant',
    name: 'GrabMerchant',
    url: 'https://merchant.grab.com/',
    description: {
      id: 'Pesanan, menu, dan laporan GrabFood dan GrabMart.',
      en: 'Orders, menus, and reports of GrabFood and GrabMart.',
    },
    keywords: ['grabfood', 'grabmart', 'merchant', 'mitra', 'resto', 'restoran', 'pesanan', 'kuliner'],
    icon: brandIcon(siGrab),
    unread: noUnread,
    permissions: CLIP,
    allowedHosts: site('grab.com'),
  },
]);
